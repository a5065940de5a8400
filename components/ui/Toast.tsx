import { CircleAlert, CircleCheck, Info, X } from 'lucide-react';
import { Toast as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { Button, type ButtonProps } from './Button';

export type ToastVariant = 'default' | 'destructive' | 'success';

export const ToastProvider = Toolkit.Provider;

export function ToastViewport({ className, ...props }: ComponentProps<typeof Toolkit.Viewport>) {
  return (
    <Toolkit.Viewport
      className={cn(
        'toast-corner fixed top-0 right-0 z-(--z-toast) flex w-full max-w-80 flex-col gap-2 outline-none sm:top-auto sm:right-4',
        className,
      )}
      {...props}
    />
  );
}

const icons = { default: Info, destructive: CircleAlert, success: CircleCheck };
const colours = { default: 'text-fg-muted', destructive: 'text-destructive', success: 'text-success' };

export interface ToastProps extends ComponentProps<typeof Toolkit.Root> {
  variant?: ToastVariant;
  /** Milliseconds until the toast closes. Unless this is positive, the provider's duration applies. */
  duration?: number;
}

export function Toast({ variant = 'default', duration, className, children, ...props }: ToastProps) {
  const Icon = icons[variant];
  return (
    <Toolkit.Root
      data-toast
      duration={duration && duration > 0 ? duration : undefined}
      className={cn(
        'pointer-events-auto! relative grid grid-cols-[18px_minmax(0,1fr)] gap-x-2.5 rounded-float bg-float py-3 pr-10 pl-3 shadow-menu data-[swipe=cancel]:translate-x-0 data-[swipe=end]:translate-x-(--radix-toast-swipe-end-x) data-[swipe=move]:translate-x-(--radix-toast-swipe-move-x) data-[swipe=cancel]:transition-transform data-[state=closed]:animate-fade-out data-[state=open]:animate-toast-in',
        className,
      )}
      {...props}
    >
      <Icon className={cn('size-4.5', colours[variant])} />
      {children}
    </Toolkit.Root>
  );
}

export function ToastTitle({ className, ...props }: ComponentProps<typeof Toolkit.Title>) {
  return <Toolkit.Title className={cn('font-semibold text-body text-fg', className)} {...props} />;
}

export function ToastDescription({ className, ...props }: ComponentProps<typeof Toolkit.Description>) {
  return <Toolkit.Description className={cn('text-fg-muted text-ui leading-4.5', className)} {...props} />;
}

/** `altText` describes another way to do the same, for users who can't reach the toast in time. */
export function ToastAction({ altText, size = 'sm', className, ...props }: ButtonProps & { altText: string }) {
  return (
    <Toolkit.Action altText={altText} asChild>
      <Button size={size} className={cn('col-start-2 mt-2 justify-self-start', className)} {...props} />
    </Toolkit.Action>
  );
}

export function ToastClose({ className, ...props }: ComponentProps<typeof Toolkit.Close>) {
  return (
    <Toolkit.Close
      className={cn(
        'absolute top-2.25 right-2 flex size-6 items-center justify-center rounded-chip text-fg-muted transition-colors hover:text-fg',
        className,
      )}
      {...props}
    >
      <X className="size-3.5" />
    </Toolkit.Close>
  );
}
