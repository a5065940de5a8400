import { Download, ImagePlus, Palette, Trash2 } from 'lucide-react';
import { ContextMenuItem, ContextMenuSeparator } from '@/components/ui';
import { useLabelTexts, useLanguage } from '@/i18n';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { type AiGeneratorResult, useGeneratorStore } from '@/stores/generator';
import { ImageToolMenuItems } from '../tools/ImageToolMenuItems';
import { addAsReference, downloadResult, isRepaint, reuseStyle } from './result-actions';

export interface ResultMenuItemsProps {
  readonly card: AiGeneratorResult;
  /** The model that will generate the next images. */
  readonly model: AiGenerationModel | undefined;
  readonly onDismiss: (card: AiGeneratorResult) => void;
}

export function ResultMenuItems({ card, model, onDismiss }: ResultMenuItemsProps) {
  const { t } = useLanguage();
  const { noRepaint } = useLabelTexts();
  const { id, url, remoteId, editSetId, generationMeta, isFailed } = card;
  const remove = (onSelect: () => void) => (
    <ContextMenuItem icon={<Trash2 />} destructive onSelect={onSelect}>
      {t.common.delete}
    </ContextMenuItem>
  );
  if (isFailed) return remove(() => onDismiss(card));
  const displayName = generationMeta?.userDescription;
  return (
    <>
      <ContextMenuItem
        icon={<Palette />}
        disabled={!generationMeta || isRepaint(card)}
        className={isRepaint(card) ? 'h-auto py-1.5' : undefined}
        onSelect={() => reuseStyle(card, t.ai)}
      >
        <span>
          {t.ai.reuseStyle.menuItem}
          {isRepaint(card) && <span className="block text-fg-faint text-meta">{noRepaint}</span>}
        </span>
      </ContextMenuItem>
      {model?.supportsReferenceImages && (
        <ContextMenuItem icon={<ImagePlus />} onSelect={() => addAsReference(card, model, t.ai)}>
          {t.ai.addAsReference.menuItem}
        </ContextMenuItem>
      )}
      <ImageToolMenuItems image={{ id: remoteId ?? id, imageUrl: url, type: 'ai', displayName, editSetId }} />
      <ContextMenuItem icon={<Download />} onSelect={() => downloadResult(card, t)}>
        {t.common.download}
      </ContextMenuItem>
      <ContextMenuSeparator />
      {remove(() => useGeneratorStore.getState().openDeleteDialog(id))}
    </>
  );
}
