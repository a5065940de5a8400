import { CircleAlert } from 'lucide-react';
import { memo, useMemo } from 'react';
import { useShallow } from 'zustand/shallow';
import type { AgentMessage, AgentToolCall, AgentToolResult } from '@/lib/agent/records';
import { useAgentStore } from '@/stores/agent';
import { parseInlineCard } from '../cards/inline-card';
import { ReferencedImageThumb } from '../images/ReferencedImageThumb';
import { isAsyncAiTool, isCardTool } from '../tools/tool-kinds';
import { AgentMarkdown } from './AgentMarkdown';
import { AiToolStatusRow } from './AiToolStatusRow';
import { MessageBoundary } from './MessageBoundary';
import { AgentRow, UserRow } from './MessageRow';
import { readShownAnswer, ToolAnswerSummary } from './ToolAnswerSummary';
import { ToolCallRow } from './ToolCallRow';
import { ToolBlock } from './ToolRow';

export interface AgentMessageBubbleProps {
  readonly message: AgentMessage;
  readonly toolCallsById: ReadonlyMap<string, AgentToolCall>;
  readonly toolResultsById: ReadonlyMap<string, AgentToolResult>;
}

export const AgentMessageBubble = memo(function AgentMessageBubble(props: AgentMessageBubbleProps) {
  return (
    <MessageBoundary text={props.message.content}>
      <MessageOfRole {...props} />
    </MessageBoundary>
  );
}, isSameBubble);

function MessageOfRole({ message, toolCallsById, toolResultsById }: AgentMessageBubbleProps) {
  if (message.role === 'user') return <UserMessage message={message} />;
  if (message.role === 'tool' && message.toolResults?.length) {
    return <Answers results={message.toolResults} toolCallsById={toolCallsById} />;
  }
  return <AssistantMessage message={message} toolResultsById={toolResultsById} />;
}

/** The maps are rebuilt for each new message, so only the entries that this message uses are compared. */
function isSameBubble(before: AgentMessageBubbleProps, after: AgentMessageBubbleProps): boolean {
  const { toolCalls = [], toolResults = [] } = after.message;
  return (
    before.message === after.message &&
    toolCalls.every(({ id }) => before.toolResultsById.get(id) === after.toolResultsById.get(id)) &&
    toolResults.every(({ toolCallId: id }) => before.toolCallsById.get(id) === after.toolCallsById.get(id))
  );
}

function UserMessage({ message: { content, metadata } }: { readonly message: AgentMessage }) {
  const images = metadata?.imageReferences ?? [];
  if (!content && images.length === 0) return null;
  return (
    <UserRow>
      <div className="flex max-w-full select-text flex-col gap-2 rounded-card bg-control px-3.5 py-2.5 text-body text-fg">
        {images.length > 0 && (
          <div className="flex flex-wrap gap-1.5">
            {images.map((image) => (
              <ReferencedImageThumb key={image.aiImageId} image={image} />
            ))}
          </div>
        )}
        {content && <p className="whitespace-pre-wrap break-words">{content}</p>}
      </div>
    </UserRow>
  );
}

interface AnswersProps {
  readonly results: readonly AgentToolResult[];
  readonly toolCallsById: ReadonlyMap<string, AgentToolCall>;
}

/** Shows only the user's answers among the tool results. */
function Answers({ results, toolCallsById }: AnswersProps) {
  const shown = results.flatMap(({ toolCallId, result }) => {
    const toolCall = toolCallsById.get(toolCallId);
    return toolCall && isCardTool(toolCall.name) && readShownAnswer(toolCall, result) ? [{ toolCall, result }] : [];
  });
  if (shown.length === 0) return null;
  return (
    <UserRow>
      {shown.map(({ toolCall, result }) => (
        <ToolAnswerSummary key={toolCall.id} toolCall={toolCall} result={result} />
      ))}
    </UserRow>
  );
}

/** Removes an inline card from the text because a pending card is shown below the conversation. */
export function getTextAroundCard(content: string): string {
  const { textBefore, textAfter, hasCard } = parseInlineCard(content);
  return hasCard ? [textBefore, textAfter].filter(Boolean).join('\n\n') : content;
}

type AssistantMessageProps = Pick<AgentMessageBubbleProps, 'message' | 'toolResultsById'>;

function AssistantMessage({ message, toolResultsById }: AssistantMessageProps) {
  const { role, content, metadata, toolCalls = [] } = message;
  const isError = role === 'assistant' && metadata?.uiVariant === 'error';
  const text = useMemo(
    () => (role === 'assistant' && !isError ? getTextAroundCard(content) : content),
    [role, isError, content],
  );
  const calls = toolCalls.filter(({ name }) => !isCardTool(name));
  if (!text.trim() && calls.length === 0) return null;
  return (
    <AgentRow>
      {isError ? <ErrorText>{text}</ErrorText> : text.trim() && <AgentMarkdown content={text} />}
      {calls.length > 0 && <ToolCalls calls={calls} toolResultsById={toolResultsById} />}
    </AgentRow>
  );
}

const ErrorText = ({ children }: { readonly children: string }) => (
  <p className="flex w-fit max-w-full gap-2 rounded-card bg-destructive-soft px-3 py-2 text-body text-destructive">
    <CircleAlert aria-hidden="true" className="mt-0.5 size-4 shrink-0" />
    <span className="min-w-0 select-text whitespace-pre-wrap break-words">{children}</span>
  </p>
);

interface ToolCallsProps {
  readonly calls: readonly AgentToolCall[];
  readonly toolResultsById: ReadonlyMap<string, AgentToolResult>;
}

/** Lists the calls that generate images first, with their progress. */
function ToolCalls({ calls, toolResultsById }: ToolCallsProps) {
  const executions = useAgentStore(
    useShallow(({ aiToolExecutions }) =>
      calls.flatMap(({ id, name }) => (isAsyncAiTool(name) && aiToolExecutions.get(id)) || []),
    ),
  );
  const plain = calls.filter(({ id }) => !executions.some(({ toolCallId }) => toolCallId === id));
  return (
    <ToolBlock>
      {executions.map((execution) => (
        <AiToolStatusRow key={execution.toolCallId} execution={execution} />
      ))}
      {plain.map((call, index) => (
        <ToolCallRow key={call.id || index} toolCall={call} toolResult={toolResultsById.get(call.id)} />
      ))}
    </ToolBlock>
  );
}
