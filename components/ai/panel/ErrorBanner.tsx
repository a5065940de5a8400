import { useGeneratorStore } from '@/stores/generator';
import { FadingError } from '../FadingError';

/** The last error, floating above the prompt. */
export function ErrorBanner() {
  const error = useGeneratorStore((state) => state.error);
  if (!error) return null;
  return (
    <div className="floating absolute inset-x-4 bottom-full z-(--z-drop-zone) mb-2 animate-fade-in rounded-control bg-float shadow-menu">
      <FadingError error={error} onClear={() => useGeneratorStore.getState().setError(null)} />
    </div>
  );
}
