/** The kinds of tools that the agent has, and their status texts in the chat. */
import type { AgentCardType } from '@/lib/agent/cards';
import type { AgentToolCall, AgentToolResult } from '@/lib/agent/records';

/** Tools that show a card. The user's answer is their result. */
export const AGENT_CARD_TOOL_NAMES = [
  'ask_question',
  'ask_color',
  'ask_model',
  'ask_style',
  'ask_usage',
  'show_payment_options',
  'show_payment_card',
] as const;

const CARD_TYPE_BY_TOOL: Readonly<Record<(typeof AGENT_CARD_TOOL_NAMES)[number], AgentCardType>> = {
  ask_question: 'question',
  ask_color: 'color',
  ask_model: 'model',
  ask_style: 'style',
  ask_usage: 'usage',
  show_payment_options: 'payment',
  show_payment_card: 'payment',
};

/** Tools whose calls return at once, while their jobs are still running in the service. */
export const ASYNC_AI_TOOL_NAMES = [
  'generate_image',
  'edit_image',
  'upscale_image',
  'vectorize_image',
  'segment_image',
] as const;

export type AsyncAiToolName = (typeof ASYNC_AI_TOOL_NAMES)[number];

export const AI_TOOL_STATUS_LABELS: Readonly<
  Record<AsyncAiToolName, { readonly executing: string; readonly completed: string }>
> = {
  generate_image: { executing: 'Generating', completed: 'Generated' },
  edit_image: { executing: 'Editing', completed: 'Edited' },
  upscale_image: { executing: 'Upscaling', completed: 'Upscaled' },
  vectorize_image: { executing: 'Vectorizing', completed: 'Vectorized' },
  segment_image: { executing: 'Segmenting', completed: 'Segmented' },
};

const isOneOf =
  <Name extends string>(names: readonly Name[]) =>
  (name: string): name is Name =>
    (names as readonly string[]).includes(name);

export const isCardTool = isOneOf(AGENT_CARD_TOOL_NAMES);
export const isAsyncAiTool = isOneOf(ASYNC_AI_TOOL_NAMES);

export const getCardType = (toolName: string): AgentCardType =>
  isCardTool(toolName) ? CARD_TYPE_BY_TOOL[toolName] : 'question';

export const toolFailure = ({ id }: AgentToolCall, error: string): AgentToolResult => ({
  toolCallId: id,
  result: { success: false, error },
});
