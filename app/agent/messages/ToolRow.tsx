import type { ReactNode } from 'react';
import { Ellipsis } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

/** Groups the tool calls of one message. */
export const ToolBlock = ({ children }: { readonly children: ReactNode }) => (
  <ul className="w-full max-w-90 rounded-card bg-well py-1.5">{children}</ul>
);

export interface ToolRowProps {
  readonly glyph: ReactNode;
  readonly name: string;
  /** The status or the cost, shown on the right. */
  readonly outcome?: string;
  readonly error?: string;
  readonly hasFailed?: boolean;
  readonly toolCallId?: string;
  readonly status?: string;
}

export function ToolRow({ glyph, name, outcome, error, hasFailed = false, toolCallId, status }: ToolRowProps) {
  return (
    <li data-agent-tool-call={toolCallId} data-tool-status={status} className="px-3 py-1 text-ui">
      <div className="flex min-h-5 items-center gap-2.5 [&_svg]:size-4 [&_svg]:shrink-0">
        {glyph}
        <span className={cn('min-w-0 flex-1 text-fg', hasFailed && !outcome && 'text-destructive')}>
          <Ellipsis>{name}</Ellipsis>
        </span>
        {outcome && (
          <span className={cn('shrink-0 text-fg-muted tabular-nums', hasFailed && 'text-destructive')}>{outcome}</span>
        )}
      </div>
      {error && <p className="select-text whitespace-pre-wrap break-words pt-0.5 pl-6.5 text-fg-muted">{error}</p>}
    </li>
  );
}
