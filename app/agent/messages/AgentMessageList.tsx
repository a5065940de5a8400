import { memo, useMemo } from 'react';
import type { AgentMessage, AgentToolCall, AgentToolResult } from '@/lib/agent/records';
import { AgentMessageBubble } from './AgentMessageBubble';

export const AgentMessageList = memo(function AgentMessageList({
  messages,
}: {
  readonly messages: readonly AgentMessage[];
}) {
  const toolCallsById = useMemo(() => indexToolCalls(messages), [messages]);
  const toolResultsById = useMemo(() => indexToolResults(messages), [messages]);
  return messages.map((message, index) => (
    <AgentMessageBubble
      key={message.id || index}
      message={message}
      toolCallsById={toolCallsById}
      toolResultsById={toolResultsById}
    />
  ));
});

const indexToolCalls = (messages: readonly AgentMessage[]): ReadonlyMap<string, AgentToolCall> =>
  new Map(messages.flatMap(({ toolCalls = [] }) => toolCalls.map((call) => [call.id, call] as const)));

const indexToolResults = (messages: readonly AgentMessage[]): ReadonlyMap<string, AgentToolResult> =>
  new Map(
    messages.flatMap(({ toolResults = [] }) => toolResults.map((result) => [result.toolCallId, result] as const)),
  );
