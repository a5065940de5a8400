import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import { loadTurnstile, type TurnstileApi, type TurnstileOptions } from './load-turnstile';

export interface TurnstileHandle {
  readonly reset: () => void;
  readonly remove: () => void;
  /** The current token. */
  readonly getResponse: () => string | undefined;
  /** Also true while there is no widget. */
  readonly isExpired: () => boolean;
}

export interface TurnstileProps {
  readonly siteKey: string;
  readonly onSuccess: (token: string) => void;
  readonly onError?: () => void;
  readonly onExpire?: () => void;
  readonly onWidgetLoad?: (widgetId: string) => void;
  readonly theme?: TurnstileOptions['theme'];
  readonly size?: TurnstileOptions['size'];
  readonly className?: string;
  readonly retry?: TurnstileOptions['retry'];
  /** Milliseconds. */
  readonly retryInterval?: number;
  readonly refreshExpired?: TurnstileOptions['refresh-expired'];
  readonly ref?: Ref<TurnstileHandle>;
}

interface Widget {
  readonly api: TurnstileApi;
  readonly id: string;
}

/** The provider's widget that tells humans from bots. A new `key` restarts the check. */
export function Turnstile({
  siteKey,
  onSuccess,
  onError,
  onExpire,
  onWidgetLoad,
  theme = 'auto',
  size = 'normal',
  className,
  retry = 'auto',
  retryInterval = 8000,
  refreshExpired = 'auto',
  ref,
}: TurnstileProps) {
  const container = useRef<HTMLDivElement>(null);
  const widget = useRef<Widget | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const succeed = useStableCallback(onSuccess);
  const reportError = useStableCallback(() => onError?.());
  const expire = useStableCallback(() => onExpire?.());
  const reportWidget = useStableCallback((id: string) => onWidgetLoad?.(id));

  useEffect(() => {
    const unmount = new AbortController();
    const fail = (...log: unknown[]) => {
      if (unmount.signal.aborted) return;
      console.error(...log);
      setFailed(true);
      reportError();
    };
    const render = (api: TurnstileApi) => {
      if (unmount.signal.aborted || !container.current) return;
      try {
        const id = api.render(container.current, {
          sitekey: siteKey,
          callback: succeed,
          'error-callback': reportError,
          'expired-callback': expire,
          theme,
          size,
          retry,
          'retry-interval': retryInterval,
          'refresh-expired': refreshExpired,
        });
        widget.current = { api, id };
        reportWidget(id);
      } catch (error) {
        fail('Failed to render Turnstile widget:', error);
      }
    };
    loadTurnstile(unmount.signal).then(render, (error: Error) => fail(error.message));
    return () => {
      unmount.abort();
      removeWidget(widget.current);
      widget.current = null;
    };
  }, [siteKey, theme, size, retry, retryInterval, refreshExpired, succeed, reportError, expire, reportWidget]);

  useImperativeHandle(ref, () => ({
    reset: () => resetWidget(widget.current),
    remove: () => {
      removeWidget(widget.current);
      widget.current = null;
    },
    getResponse: () => widget.current?.api.getResponse(widget.current.id),
    isExpired: () => widget.current?.api.isExpired(widget.current.id) ?? true,
  }));

  if (hasFailed) {
    return (
      <p role="status" className={cn('text-destructive text-ui', className)}>
        Failed to load security verification. Please refresh the page.
      </p>
    );
  }
  return <div ref={container} className={cn(size === 'compact' ? 'min-h-35' : 'min-h-16.25', className)} />;
}

function resetWidget(widget: Widget | null): void {
  try {
    widget?.api.reset(widget.id);
  } catch (error) {
    console.warn('Failed to reset Turnstile widget:', error);
  }
}

function removeWidget(widget: Widget | null): void {
  try {
    widget?.api.remove(widget.id);
  } catch (error) {
    console.warn('Failed to remove Turnstile widget:', error);
  }
}
