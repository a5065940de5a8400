import { CircleCheck, CircleX } from 'lucide-react';
import { Spinner } from '@/components/ui';
import type { AiToolExecution } from '@/lib/agent/records';
import { AI_TOOL_STATUS_LABELS, isAsyncAiTool } from '../tools/tool-kinds';
import { ToolRow } from './ToolRow';

export function AiToolStatusRow({ execution }: { readonly execution: AiToolExecution }) {
  const { toolCallId, toolName, status, cost, imageCount = 1, completedCount = 0, error } = execution;
  const labels = AI_TOOL_STATUS_LABELS[isAsyncAiTool(toolName) ? toolName : 'generate_image'];
  const row = { toolCallId, status };
  if (status === 'executing') {
    const progress = imageCount > 1 ? ` (${completedCount}/${imageCount})` : '';
    return (
      <ToolRow {...row} glyph={<Spinner className="text-fg-muted" />} name={`${labels.executing}${progress}...`} />
    );
  }
  if (status === 'failed') {
    return <ToolRow {...row} glyph={<CircleX className="text-destructive" />} name="Failed" error={error} hasFailed />;
  }
  return (
    <ToolRow
      {...row}
      glyph={<CircleCheck className="text-success" />}
      name={labels.completed}
      outcome={cost === undefined ? undefined : formatCost(cost)}
    />
  );
}

/** Formats hundredths of a credit as "1 credit", "3 credits" or "2.50 credits". */
export function formatCost(cost: number): string {
  const credits = cost / 100;
  if (!Number.isInteger(credits)) return `${credits.toFixed(2)} credits`;
  return `${credits} credit${credits === 1 ? '' : 's'}`;
}
