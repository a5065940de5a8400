import type { AgentMessage, AgentToolCall, AgentToolResult } from '@/lib/agent/records';
import { isPaidCall } from './tool-runner';

/** The tool calls of a message, at least one of which has no result. */
export interface UnresolvedCalls {
  readonly toolCalls: readonly AgentToolCall[];
  readonly resolvedToolResults: readonly AgentToolResult[];
  readonly unresolvedToolCalls: readonly AgentToolCall[];
}

interface CallGroup {
  readonly toolCalls: readonly AgentToolCall[];
  readonly results: Map<string, AgentToolResult>;
}

const hasOpenPaidCall = ({ toolCalls, results }: CallGroup): boolean =>
  toolCalls.some((call) => isPaidCall(call) && !results.has(call.id));

export function collectUnresolvedToolCalls(messages: readonly AgentMessage[]): readonly UnresolvedCalls[] {
  const groups: CallGroup[] = [];
  /**
   * How many groups precede the user's last message. Users can't write before the tools have ended or been stopped, so
   * only the results of paid ones may still arrive.
   */
  let pastCount = 0;
  const groupByCall = new Map<string, CallGroup>();
  for (const { role, toolCalls = [], toolResults = [] } of messages) {
    if (role === 'assistant' && toolCalls.length > 0) {
      const group = { toolCalls, results: new Map<string, AgentToolResult>() };
      groups.push(group);
      for (const { id } of toolCalls) groupByCall.set(id, group);
    }
    if (role === 'user') pastCount = groups.length;
    if (role !== 'tool') continue;
    for (const { toolCallId, result } of toolResults) {
      const results = groupByCall.get(toolCallId)?.results;
      if (results && !results.has(toolCallId)) results.set(toolCallId, { toolCallId, result });
    }
  }
  return groups
    .filter((group, index) => index >= pastCount || hasOpenPaidCall(group))
    .map(({ toolCalls, results }) => ({
      toolCalls,
      resolvedToolResults: [...results.values()],
      unresolvedToolCalls: toolCalls.filter(({ id }) => !results.has(id)),
    }))
    .filter(({ unresolvedToolCalls }) => unresolvedToolCalls.length > 0);
}
