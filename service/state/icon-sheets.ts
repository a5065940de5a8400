// Icon sheets are AI images whose metadata contains the spec of their icons. Sheets with the same batch id form a set.
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { createUniqueId } from '@/lib/utils/random-token';
import type { AiImage, ImageLibrary } from './images';

export interface IconSheet extends AiImage {
  generationMeta: NonNullable<AiImage['generationMeta']> & { readonly iconSet: IconSetSpec };
}

export const isIconSheet = (image: AiImage): image is IconSheet => image.generationMeta?.iconSet !== undefined;

/** A sheet without a batch forms a set of its own. */
export const getSetId = ({ id, generationMeta }: IconSheet): string => generationMeta.iconSet.batch?.id ?? id;

export const listSheets = (images: ImageLibrary): IconSheet[] => images.aiImages().filter(isIconSheet);

export const findSetSheets = (images: ImageLibrary, setId: string): IconSheet[] =>
  listSheets(images).filter((sheet) => getSetId(sheet) === setId);

/**
 * Copies the unchanged sheets into a revised set. A revision orders only its new icons, so the new set would otherwise
 * lack all others.
 */
export function copyRevisedSheets(images: ImageLibrary, { revision, batch }: IconSetSpec): void {
  if (!revision || revision.kind === 'all' || !batch) return;
  const source = listSheets(images).find(({ id }) => id === revision.sourceId);
  if (!source) return;
  const left = revision.kind === 'batch' ? source.id : null;
  const copies = new Map<string, string>();
  // Copies the oldest sheets first, so that of two versions of an icon the newer one stays newer, and a sheet precedes
  // the replacements of its icons.
  for (const sheet of findCurrentSheets(images, getSetId(source)).toReversed()) {
    const { iconSet } = sheet.generationMeta;
    const replacedId = iconSet.replacement?.sourceId;
    if (sheet.id === left || (replacedId !== undefined && !copies.has(replacedId))) continue;
    const copyId = `ai_${createUniqueId()}`;
    copies.set(sheet.id, copyId);
    images.addAi({
      id: copyId,
      file: sheet.file,
      displayName: sheet.displayName,
      prompt: sheet.prompt,
      negativePrompt: sheet.negativePrompt,
      model: sheet.model,
      provider: sheet.provider,
      jobId: sheet.jobId,
      generationMeta: {
        ...sheet.generationMeta,
        iconSet: {
          ...iconSet,
          ...(iconSet.replacement && {
            replacement: { ...iconSet.replacement, sourceId: copies.get(iconSet.replacement.sourceId) ?? '' },
          }),
          batch: { id: batch.id, offset: iconSet.batch?.offset ?? 0, total: batch.total },
        },
      },
    });
  }
}

/** The set's sheets, newest first, without those that a newer sheet replaces completely. */
function findCurrentSheets(images: ImageLibrary, setId: string): IconSheet[] {
  const offsets = new Set<number>();
  return findSetSheets(images, setId).filter(({ generationMeta: { iconSet } }) => {
    if (iconSet.replacement) return true;
    const offset = iconSet.batch?.offset ?? 0;
    if (offsets.has(offset)) return false;
    offsets.add(offset);
    return true;
  });
}
