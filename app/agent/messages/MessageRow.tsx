/** Rows with a symbol for the author: the agent's on the left, the user's on the right. */
import { CircleUserRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { Logo } from '@/components/ui';

export const AgentRow = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex gap-3">
    <Logo className="size-5" />
    <div className="flex min-w-0 flex-1 flex-col gap-2.5">{children}</div>
  </div>
);

export const UserRow = ({ children }: { readonly children: ReactNode }) => (
  <article className="flex justify-end gap-3 pl-8">
    <div className="flex min-w-0 flex-col items-end gap-2">{children}</div>
    <CircleUserRound aria-hidden="true" className="mt-2 size-5 shrink-0 text-fg-muted" strokeWidth={1.5} />
  </article>
);

/** Shown while the agent is working, but has no output yet. */
export const WaitingDots = ({ children }: { readonly children: string }) => (
  <p role="status" className="flex min-h-5 items-center gap-2 text-body text-fg-muted">
    <span aria-hidden="true" className="flex gap-0.75">
      <span className="agent-dot size-1 rounded-full bg-fg" />
      <span className="agent-dot size-1 rounded-full bg-fg" />
      <span className="agent-dot size-1 rounded-full bg-fg" />
    </span>
    {children}
  </p>
);
