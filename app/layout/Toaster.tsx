import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Toast, ToastClose, ToastDescription, ToastProvider, ToastTitle, ToastViewport } from '@/components/ui';
import { type LanguageCode, useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { useToast } from '@/stores/toast';
import { useDialogFoot } from './use-dialog-foot';

/** Screen readers read this before each toast. */
const LABELS: Readonly<Record<LanguageCode, string>> = { en: 'Notification', zh: '通知', ja: '通知', ko: '알림' };
/** The name of the area with all toasts, and the key that leads there. */
const AREA_LABELS: Readonly<Record<LanguageCode, string>> = {
  en: 'Notifications ({hotkey})',
  zh: '通知（{hotkey}）',
  ja: '通知（{hotkey}）',
  ko: '알림({hotkey})',
};

/** Shows the toasts of the toast store. Mounted once, by the root layout. */
export function Toaster() {
  const { toasts } = useToast();
  const { language, t } = useLanguage();
  const { close } = t.common;
  const hasToast = toasts.some(({ open }) => open);
  const { isHidden, wasHidden } = useHideOnEscape(hasToast);
  const corner = useRef<HTMLOListElement>(null);
  useDialogFoot(corner, hasToast);
  return (
    // The store closes toasts in time. The toolkit's own timer would also close those that are meant to stay.
    <ToastProvider label={LABELS[language]} duration={Number.POSITIVE_INFINITY}>
      {!isHidden &&
        toasts.map(({ id, title, description, action, ...toast }) => (
          <Toast key={id} {...toast} className={cn(wasHidden && 'data-[state=open]:animate-none', toast.className)}>
            <div className="max-h-[40dvh] overflow-y-auto break-words">
              {title && <ToastTitle>{title}</ToastTitle>}
              {' ' /* keeps screen readers from joining the words around it */}
              {description && <ToastDescription>{description}</ToastDescription>}
            </div>
            {action}
            <ToastClose aria-label={close} title={close} />
          </Toast>
        ))}
      <ToastViewport ref={corner} label={AREA_LABELS[language]} />
    </ToastProvider>
  );
}

const OPEN_LAYER = ['dialog', 'alertdialog', 'menu', 'listbox']
  .map((role) => `[role="${role}"][data-state="open"]`)
  .join();

/**
 * Lets Escape close an open dialog or menu instead of a toast above it. The toolkit closes the layer that opened last,
 * so the toast is removed while the key is handled.
 */
function useHideOnEscape(hasToast: boolean): { readonly isHidden: boolean; readonly wasHidden: boolean } {
  /** `aside` while Escape is handled, and `back` afterwards, when the toast reappears without its opening animation. */
  const [place, setPlace] = useState<'there' | 'aside' | 'back'>('there');
  if (!hasToast && place === 'back') setPlace('there');
  useEffect(() => {
    if (!hasToast) return;
    const press = ({ key, target }: KeyboardEvent) => {
      if (key !== 'Escape' || !document.querySelector(OPEN_LAYER)) return;
      if (target instanceof Element && target.closest('[data-toast]')) return;
      flushSync(() => setPlace('aside'));
      setTimeout(setPlace, 0, 'back');
    };
    window.addEventListener('keydown', press, { capture: true });
    return () => window.removeEventListener('keydown', press, { capture: true });
  }, [hasToast]);
  return { isHidden: place === 'aside', wasHidden: place === 'back' };
}
