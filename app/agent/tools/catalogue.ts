// All tools that the agent may call. The service has its own list. This one is used to run and to correct calls.
import { ICONSET_TOOLS, type ToolSchema } from '@/lib/icon-set/tool-definitions';
import { BACKEND_TOOL_INPUTS } from './backend-tools';
import { CARD_TOOL_INPUTS } from './card-tools';
import { PREVIEW_TOOL_INPUTS } from './preview-tools';
import type { ToolInput } from './tool-input';

export interface AgentToolDefinition {
  readonly name: string;
  readonly description: string;
  readonly parameters: {
    readonly type: 'object';
    readonly properties: Readonly<Record<string, ToolSchema>>;
    readonly required: readonly string[];
  };
  /** The page runs frontend tools, or shows them as cards. */
  readonly execution: 'frontend' | 'backend';
}

const define =
  (execution: AgentToolDefinition['execution']) =>
  ([name, description, properties, required = []]: ToolInput): AgentToolDefinition => ({
    name,
    description,
    parameters: { type: 'object', properties, required },
    execution,
  });

const AGENT_FRONTEND_TOOLS: readonly AgentToolDefinition[] = [
  ...ICONSET_TOOLS.map(
    ({ name, description, inputSchema }) =>
      ({ name, description, parameters: inputSchema, execution: 'frontend' }) as const,
  ),
  ...PREVIEW_TOOL_INPUTS.map(define('frontend')),
];

const AGENT_BACKEND_TOOLS = BACKEND_TOOL_INPUTS.map(define('backend'));

export const AGENT_TOOL_CATALOGUE: readonly AgentToolDefinition[] = [
  ...AGENT_FRONTEND_TOOLS,
  ...CARD_TOOL_INPUTS.map(define('frontend')),
  ...AGENT_BACKEND_TOOLS,
];

export const isBackendTool = (name: string): boolean => AGENT_BACKEND_TOOLS.some((tool) => tool.name === name);
