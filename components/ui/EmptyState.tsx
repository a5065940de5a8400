import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';

export interface EmptyStateProps {
  title: string;
  /** One sentence that says what to do. */
  description?: ReactNode;
  /** Shown inside the keylines. */
  icon?: ReactNode;
  /** Replaces the keylines and their icon. */
  media?: ReactNode;
  action?: ReactNode;
  /** Set when the user waits for something, so that screen readers read out that it failed or found nothing. */
  role?: 'status';
  className?: string;
}

export function EmptyState({ title, description, icon, media, action, role, className }: EmptyStateProps) {
  return (
    <div
      role={role}
      // Keeps menus and dialogs from hiding the result; otherwise, it would be read out again whenever one closes.
      aria-live={role && 'polite'}
      className={cn('flex flex-col items-center justify-center gap-3.5 p-4 text-center', className)}
    >
      {media ?? (
        <span className="relative flex items-center justify-center text-primary">
          <Keylines />
          {icon && <span className="absolute [&_svg]:size-5">{icon}</span>}
        </span>
      )}
      <div>
        <h3 className="font-semibold text-body text-fg">{title}</h3>
        {description && (
          <p className="mx-auto mt-0.5 max-w-65 text-pretty text-fg-muted text-ui leading-4.5">{description}</p>
        )}
      </div>
      {action}
    </div>
  );
}

export interface KeylinesProps {
  /** Shown in the middle of the keylines. */
  icon?: LucideIcon;
  tone?: 'primary' | 'destructive';
}

/** The construction lines of an app icon. */
export function Keylines({ icon: Icon, tone = 'primary' }: KeylinesProps) {
  return (
    <div className={cn('relative size-24', tone === 'primary' ? 'text-primary' : 'text-destructive')}>
      <KeylineGrid />
      {Icon && (
        <span className="absolute inset-0 m-auto flex size-8 items-center justify-center rounded-card bg-float">
          <Icon aria-hidden="true" className="size-5" />
        </span>
      )}
    </div>
  );
}

function KeylineGrid() {
  return (
    <svg viewBox="0 0 96 96" fill="none" aria-hidden="true" className="size-24" stroke="currentColor">
      <rect x="0.5" y="0.5" width="95" height="95" rx="22" opacity="0.5" />
      <g opacity="0.24">
        <circle cx="48" cy="48" r="38" />
        <circle cx="48" cy="48" r="24" />
        <path d="M32.5 1v94M48.5 1v94M63.5 1v94M1 32.5h94M1 48.5h94M1 63.5h94" opacity="0.75" />
        <path d="m7 7 82 82M89 7 7 89" />
      </g>
    </svg>
  );
}
