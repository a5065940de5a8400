import { isAgentPreviewTool } from '@/lib/agent/preview-tools';
import type { AgentMessage, AgentToolCall, AgentToolResult } from '@/lib/agent/records';
import { isPaidCall } from './tool-runner';

/** The tool calls of a message, at least one of which has no result. */
export interface UnresolvedCalls {
  readonly toolCalls: readonly AgentToolCall[];
  readonly resolvedToolResults: readonly AgentToolResult[];
  readonly unresolvedToolCalls: readonly AgentToolCall[];
  /** Whether the user has stopped the agent or sent another message since. */
  readonly isOver: boolean;
}

interface CallGroup {
  readonly toolCalls: readonly AgentToolCall[];
  readonly results: Map<string, AgentToolResult>;
}

/** Leaves out what the user has stopped. `isStopped` is set if that includes the last response. */
export function collectUnresolvedToolCalls(
  messages: readonly AgentMessage[],
  isStopped = false,
): readonly UnresolvedCalls[] {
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
    .map(({ toolCalls, results }, index) => {
      const open = toolCalls.filter(({ id }) => !results.has(id));
      const isOver = isStopped || index < pastCount;
      return {
        toolCalls,
        resolvedToolResults: [...results.values()],
        unresolvedToolCalls: isOver ? keepPaidCalls(open) : open,
        isOver,
      };
    })
    .filter(({ unresolvedToolCalls }) => unresolvedToolCalls.length > 0);
}

/** Also keeps the changes to the preview that were made together with a paid call. */
const keepPaidCalls = (calls: readonly AgentToolCall[]): readonly AgentToolCall[] =>
  calls.some(isPaidCall) ? calls.filter((call) => isPaidCall(call) || isAgentPreviewTool(call.name)) : [];
