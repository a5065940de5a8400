import { Coins, ImagePlus, Images, Plus, Upload, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { addDroppedReferences, countFreeReferences, uploadReferenceFiles } from '@/client/ai/add-references';
import { MaterialImage } from '@/components/materials';
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  Spinner,
} from '@/components/ui';
import { fillPlaceholders, useLabelTexts, useLanguage } from '@/i18n';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getReferenceCost } from '@/lib/ai/prices';
import { describeError } from '@/lib/utils/describe-error';
import { useGeneratorStore } from '@/stores/generator';
import { toast } from '@/stores/toast';
import type { ReferenceSelectCallback } from '@/stores/ui';
import { ReferenceDropZone } from './ReferenceDropZone';

export interface ReferenceInputsProps {
  readonly model: AiGenerationModel;
  /** Lets the user choose in the materials library. */
  readonly onOpenLibrary?: (selectedUrls: readonly string[], onSelect: ReferenceSelectCallback) => void;
}

export function ReferenceInputs({ model, onOpenLibrary }: ReferenceInputsProps) {
  const { settings } = useLanguage().t.ai;
  const references = useGeneratorStore((state) => state.selectedReferences);
  const { isUploading, chooseFiles, addFiles } = useReferenceFiles(model.maxReferenceImages);
  const limitTexts = useLimitTexts(model.maxReferenceImages);
  const choose: ReferenceSelectCallback = (urls) => {
    const { maxReferenceImages: limit = urls.length } = model;
    useGeneratorStore.getState().setSelectedReferences(urls.slice(0, limit));
    if (urls.length > limit) toast({ variant: 'destructive', ...limitTexts });
  };
  const openLibrary = () => onOpenLibrary?.(references, choose);
  const menu = (trigger: ReactNode) => (
    <AddMenu onChooseFiles={chooseFiles} onOpenLibrary={onOpenLibrary && openLibrary}>
      {trigger}
    </AddMenu>
  );
  return (
    <div>
      <ReferenceDropZone
        onDrop={addFiles}
        maxReferences={model.maxReferenceImages}
        currentCount={references.length}
        disabled={isUploading}
      >
        <div className="flex items-center justify-between gap-3">
          <span className="text-fg-muted">{settings.references}</span>
          {menu(
            <Button
              size="sm"
              variant="ghost"
              className="-mr-2"
              disabled={isUploading}
              icon={isUploading ? <Spinner /> : <Plus />}
            >
              {settings.addReference}
            </Button>,
          )}
        </div>
        {references.length > 0 ? <Thumbnails references={references} /> : menu(<EmptyBox isUploading={isUploading} />)}
      </ReferenceDropZone>
      {model.hasDynamicPricing && <PricingNote model={model} hasReferences={references.length > 0} />}
    </div>
  );
}

function useLimitTexts(limit: number | undefined) {
  const { maxReferencesReached: title, maxReferencesReachedDesc } = useLanguage().t.ai.settings;
  return { title, description: fillPlaceholders(maxReferencesReachedDesc, { max: limit }) };
}

/** Adds reference files, and reports errors in a toast. */
function useReferenceFiles(limit: number | undefined) {
  const { errors } = useLanguage().t;
  const limitTexts = useLimitTexts(limit);
  const [isUploading, setIsUploading] = useState(false);
  const add = async (importFiles: (onWork: () => void) => Promise<void>) => {
    if (countFreeReferences(limit, useGeneratorStore.getState().selectedReferences.length) === 0) {
      toast({ variant: 'destructive', ...limitTexts });
      return;
    }
    try {
      await importFiles(() => setIsUploading(true));
    } catch (error) {
      toast({ variant: 'destructive', title: errors.generic, description: describeError(error) });
    } finally {
      setIsUploading(false);
    }
  };
  return {
    isUploading,
    chooseFiles: () => add((onWork) => uploadReferenceFiles(limit, onWork)),
    addFiles: (files: readonly File[]) =>
      add((onWork) => {
        onWork();
        return addDroppedReferences(files, limit);
      }),
  };
}

interface AddMenuProps {
  readonly onChooseFiles: () => void;
  readonly onOpenLibrary?: () => void;
  readonly children: ReactNode;
}

function AddMenu({ onChooseFiles, onOpenLibrary, children }: AddMenuProps) {
  const { uploadLocalFiles, selectFromLibrary } = useLanguage().t.ai.settings;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem icon={<Upload />} onSelect={onChooseFiles}>
          {uploadLocalFiles}
        </DropdownMenuItem>
        {onOpenLibrary && (
          <DropdownMenuItem icon={<Images />} onSelect={onOpenLibrary}>
            {selectFromLibrary}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function EmptyBox({ isUploading, ...trigger }: { readonly isUploading: boolean }) {
  const { ai, common } = useLanguage().t;
  return (
    <button
      type="button"
      disabled={isUploading}
      className="flex h-16 w-full items-center justify-center gap-1.5 rounded-card border border-line-strong border-dashed text-fg-muted transition-colors hover:border-primary-line hover:text-fg [&_svg]:size-4"
      {...trigger}
    >
      {isUploading ? <Spinner /> : <ImagePlus />}
      {isUploading ? common.loading : ai.settings.noReferencesSelected}
    </button>
  );
}

function Thumbnails({ references }: { readonly references: readonly string[] }) {
  const { remove } = useLabelTexts();
  return (
    <ul className="mt-1 grid grid-cols-4 gap-3">
      {references.map((url, index) => (
        <li key={url} className="checkered relative aspect-square overflow-hidden rounded-card">
          <MaterialImage src={url} useThumbnail objectFit="contain" containerClassName="size-full" />
          <button
            type="button"
            aria-label={remove}
            className="absolute top-1 right-1 flex size-4.5 items-center justify-center rounded-chip bg-float/90 text-fg hover:bg-float"
            onClick={() => useGeneratorStore.getState().removeReference(index)}
          >
            <X className="size-3" />
          </button>
        </li>
      ))}
    </ul>
  );
}

interface PricingNoteProps {
  readonly model: AiGenerationModel;
  readonly hasReferences: boolean;
}

function PricingNote({ model, hasReferences }: PricingNoteProps) {
  const { title, activeWarning, infoText } = useLanguage().t.ai.settings.dynamicPricing;
  const megapixels = useGeneratorStore((state) => state.referenceImageMegapixels);
  const text = fillPlaceholders(hasReferences ? activeWarning : infoText, {
    cost: model.inputCostPerMegapixel ?? 0,
    mp: megapixels.toFixed(2),
    extra: getReferenceCost(model, megapixels).toFixed(2),
  });
  return (
    <div className="mt-3 flex gap-2.5 rounded-control bg-control px-2.5 py-2">
      <Coins className="size-4 shrink-0 text-fg-muted" />
      <div className="min-w-0">
        <div className="font-medium text-fg">{title}</div>
        <p className={hasReferences ? 'text-fg' : 'text-fg-muted'}>{text}</p>
      </div>
    </div>
  );
}
