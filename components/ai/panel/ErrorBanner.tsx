import { X } from 'lucide-react';
import { useEffect } from 'react';
import { IconButton, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useGeneratorStore } from '@/stores/generator';

const SHOWN_MS = 5000;

/** Why nothing was made. It floats above the prompt and goes by itself. */
export function ErrorBanner() {
  const { close } = useLanguage().t.common;
  const error = useGeneratorStore((state) => state.error);
  const { setError } = useGeneratorStore.getState();
  useEffect(() => {
    if (!error) return;
    const timer = setTimeout(() => setError(null), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [error, setError]);
  if (!error) return null;
  return (
    <div className="floating absolute inset-x-4 bottom-full z-(--z-drop-zone) mb-2 animate-fade-in rounded-control bg-float shadow-menu">
      <Notice className="items-start">
        <div className="flex gap-2">
          <span className="min-w-0 flex-1">{error}</span>
          <IconButton
            size="sm"
            label={close}
            tooltip={false}
            icon={<X />}
            className="-my-1 -mr-1.5 text-destructive"
            onClick={() => setError(null)}
          />
        </div>
      </Notice>
    </div>
  );
}
