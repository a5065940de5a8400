import { Crop, Eraser, ImageMinus, RotateCcw } from 'lucide-react';
import { useStore } from 'zustand';
import { Section, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { ActionRow } from './ActionRow';
import { EraserOptions } from './EraserOptions';
import type { ImageEdit } from './image-edit';

/** Tools with a mode of their own, such as cropping, and tools that act at once. */
export function ActionSection({ edit }: { readonly edit: ImageEdit }) {
  const t = useLanguage().t.basicEdit;
  const isUnready = useStore(edit.store, ({ isLoading, image }) => isLoading || !image);
  const mode = useStore(edit.store, (state) => state.mode);
  const isRemoving = useStore(edit.store, ({ removal }) => removal !== null);
  const hasChanges = useStore(edit.store, (state) => state.hasChanges);
  const [isCropping, isErasing] = [mode === 'crop', mode === 'erase'];
  return (
    <Section title={t.actions}>
      <div className="flex flex-col gap-1.5">
        <ActionRow
          icon={<Crop />}
          label={isCropping ? t.cropMode : t.crop}
          isOn={isCropping}
          disabled={isUnready || isRemoving || isErasing}
          onClick={() => edit.setMode(isCropping ? null : 'crop')}
        />
        <ActionRow
          icon={<Eraser />}
          label={isErasing ? t.magicEraserMode : t.magicEraser}
          isOn={isErasing}
          disabled={isUnready || isRemoving || isCropping}
          onClick={() => edit.setMode(isErasing ? null : 'erase')}
        >
          <EraserOptions edit={edit} />
        </ActionRow>
        <RemovalRow edit={edit} disabled={isUnready || mode !== null} />
        <ActionRow
          icon={<RotateCcw />}
          label={t.reset}
          isPlain
          disabled={isUnready || mode !== null || !hasChanges}
          onClick={() => edit.reset()}
        />
      </div>
    </Section>
  );
}

/** Removes the background. Meanwhile, the row fills from left to right. */
function RemovalRow({ edit, disabled }: { readonly edit: ImageEdit; readonly disabled: boolean }) {
  const t = useLanguage().t.basicEdit;
  const removal = useStore(edit.store, (state) => state.removal);
  if (!removal) {
    return (
      <ActionRow
        icon={<ImageMinus />}
        label={t.removeBackground}
        disabled={disabled}
        onClick={() => void edit.removeBackground()}
      />
    );
  }
  const { phase, progress } = removal;
  const work = phase === 'downloading' ? t.downloadingModel : t.processingImage;
  return <ActionRow icon={<Spinner />} label={`${work}... ${progress}%`} isOn progress={progress} />;
}
