import { Toast, ToastClose, ToastDescription, ToastProvider, ToastTitle, ToastViewport } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useToast } from '@/stores/toast';

/** Shows the toast of the toast store. Mounted once, by the root layout. */
export function Toaster() {
  const { toasts } = useToast();
  const { close } = useLanguage().t.common;
  return (
    // The store keeps the time; the toolkit's own timer would cut short a toast that is meant to stay.
    <ToastProvider duration={Number.POSITIVE_INFINITY}>
      {toasts.map(({ id, title, description, action, ...toast }) => (
        <Toast key={id} {...toast}>
          <div className="break-words">
            {title && <ToastTitle>{title}</ToastTitle>}
            {description && <ToastDescription>{description}</ToastDescription>}
          </div>
          {action}
          <ToastClose aria-label={close} title={close} />
        </Toast>
      ))}
      <ToastViewport />
    </ToastProvider>
  );
}
