import { ImageIcon, ImageOff, RotateCcw, SearchX, Sparkles } from 'lucide-react';
import { Button, EmptyState, Keylines, Skeleton, Spinner } from '@/components/ui';
import { useLabelTexts, useLanguage } from '@/i18n';
import type { MaterialsTab } from '@/stores/materials';
import { useIsLoadingSlow } from '../use-is-loading-slow';

export function LoadingMaterials() {
  const { loading } = useLanguage().t.materials.library;
  const isLoadingSlow = useIsLoadingSlow();
  if (!isLoadingSlow) return null;
  return (
    <div className="grid h-full grid-cols-[repeat(auto-fill,minmax(150px,1fr))] content-start gap-3 overflow-hidden px-6">
      <div className="relative">
        <Skeleton className="aspect-square" />
        <p
          role="status"
          className="absolute inset-0 flex flex-col items-center justify-center gap-2 text-fg-muted text-meta"
        >
          <Spinner />
          {loading}
        </p>
      </div>
      {Array.from({ length: 23 }, (_, index) => index).map((index) => (
        <Skeleton key={index} className="aspect-square" />
      ))}
    </div>
  );
}

export function NoMaterials({ tab, isSignedIn }: { readonly tab: MaterialsTab; readonly isSignedIn: boolean }) {
  const { empty } = useLanguage().t.materials.library;
  const texts = {
    all: [empty.noMaterials, empty.uploadOrGenerateToSee],
    uploaded: [empty.noUploadedMaterials, empty.uploadImagesToSee],
    ai: [empty.noAIGeneratedImages, empty.generateImagesToSee],
  } as const;
  const [title, description] = isSignedIn ? texts[tab] : [empty.noMaterials, empty.startCreationToSee];
  const icon = isSignedIn && tab === 'ai' ? Sparkles : ImageIcon;
  return <EmptyState title={title} description={description} media={<Keylines icon={icon} />} className="h-full" />;
}

export function NothingFound() {
  const { noResults, noResultsHint } = useLabelTexts();
  return (
    <EmptyState
      role="status"
      title={noResults}
      description={noResultsHint}
      media={<Keylines icon={SearchX} />}
      className="h-full"
    />
  );
}

export function FailedMaterials({ onRetry }: { readonly onRetry: () => void }) {
  const { errors, materials } = useLanguage().t;
  const { title, description } = materials.library.loadError;
  return (
    <EmptyState
      role="status"
      title={title}
      description={description}
      media={<Keylines icon={ImageOff} tone="destructive" />}
      action={
        <Button icon={<RotateCcw />} onClick={onRetry}>
          {errors.tryAgain}
        </Button>
      }
      className="h-full"
    />
  );
}
