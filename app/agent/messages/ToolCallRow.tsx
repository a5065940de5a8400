import { CircleCheck, CircleDashed, CircleSlash2, CircleX } from 'lucide-react';
import type { ReactNode } from 'react';
import { Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AgentToolCall, AgentToolResult } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';
import { useAgentStore } from '@/stores/agent';
import { ToolRow } from './ToolRow';
import { getToolName } from './tool-names';

type ToolCallStatus = 'running' | 'completed' | 'failed' | 'cancelled' | 'incomplete';

const GLYPHS: Readonly<Record<ToolCallStatus, ReactNode>> = {
  running: <Spinner className="text-fg-muted" />,
  completed: <CircleCheck className="text-success" />,
  failed: <CircleX className="text-destructive" />,
  cancelled: <CircleSlash2 className="text-fg-muted" />,
  incomplete: <CircleDashed className="text-fg-muted" />,
};

export interface ToolCallRowProps {
  readonly toolCall: AgentToolCall;
  readonly toolResult: AgentToolResult | undefined;
}

export function ToolCallRow({ toolCall: { id, name }, toolResult }: ToolCallRowProps) {
  const { language, t } = useLanguage();
  const isRunning = useAgentStore(
    ({ executingToolIds, isStreaming, messages }) =>
      // The result is only added once the agent has received it.
      executingToolIds.has(id) || (isStreaming && messages.at(-1)?.toolCalls?.some((call) => call.id === id)),
  );
  const outcome = isRecord(toolResult?.result) ? toolResult.result : {};
  const status = toolResult ? readStatus(outcome) : isRunning ? 'running' : 'incomplete';
  const hasFailed = status === 'failed';
  return (
    <ToolRow
      toolCallId={id}
      status={status}
      glyph={GLYPHS[status]}
      name={getToolName(name, language)}
      outcome={t.agent.tools[status]}
      error={hasFailed && typeof outcome.error === 'string' ? outcome.error : undefined}
      hasFailed={hasFailed}
    />
  );
}

function readStatus({ success, result }: Readonly<Record<string, unknown>>): ToolCallStatus {
  if (isRecord(result) && result.status === 'cancelled') return 'cancelled';
  return success === false ? 'failed' : 'completed';
}
