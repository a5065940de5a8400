import { Spinner } from '@/components/ui';

/** Over a picture that the service works on. */
export function BusyVeil({ text }: { readonly text: string | null }) {
  if (!text) return null;
  return (
    <div
      role="status"
      className="absolute inset-0 flex animate-fade-in items-center justify-center gap-2 bg-scrim text-fg text-ui"
    >
      <Spinner />
      {text}
    </div>
  );
}
