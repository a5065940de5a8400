import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

export interface NoticeProps extends ComponentProps<'div'> {
  variant?: 'error' | 'warning' | 'info' | 'success';
}

const looks = {
  error: 'bg-destructive-soft text-destructive',
  warning: 'bg-warning-soft text-warning',
  info: 'bg-control text-fg-muted',
  success: 'bg-control text-fg [&>svg]:text-success',
};
const icons = { error: CircleAlert, warning: TriangleAlert, info: Info, success: CircleCheck };

/** Shows in place how an action has ended and, after a failure, what to do. Errors are announced at once. */
export function Notice({
  variant = 'error',
  role = variant === 'error' ? 'alert' : 'status',
  className,
  children,
  ...props
}: NoticeProps) {
  const Icon = icons[variant];
  return (
    <div
      role={role}
      // Keeps menus and dialogs from hiding an error; otherwise, it would be read out again whenever one closes.
      aria-live={role === 'alert' ? 'assertive' : undefined}
      className={cn('flex gap-2.5 rounded-control px-2.5 py-2 text-ui', looks[variant], className)}
      {...props}
    >
      <Icon className="size-4 shrink-0" />
      <div className="min-w-0 flex-1 break-words">{children}</div>
    </div>
  );
}
