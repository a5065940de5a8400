import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { getIconSetAnimation, type IconSetSheet, isBaseSheet, listOriginalNames } from '../sheets';

/** Describes a whole set. Its `icons` are the original names by place, under which the set's groups are stored. */
export function buildIconSetSpecFromSheets(sheet: IconSetSheet, sheets: readonly IconSetSheet[]): IconSetSpec {
  const originals = sheets.filter(isBaseSheet);
  const [first] = originals;
  if (!first) throw new Error('The iconset has no original sheets');
  const { batch: _, edits: __, replacement: ___, animation: ____, ...spec } = first.generationMeta.iconSet;
  const animation = getIconSetAnimation(sheets);
  return {
    ...spec,
    name: sheet.displayName || spec.name,
    icons: listOriginalNames(originals),
    ...(animation && { animation }),
  };
}

const MAX_NAME_LENGTH = 80;

/** Shortens the set's name, which may be longer than a spec allows. */
export function toSpecName({ displayName, generationMeta }: IconSetSheet): string {
  const name = displayName || generationMeta.iconSet.name;
  return name.slice(0, MAX_NAME_LENGTH).replace(/[\uD800-\uDBFF]$/, '');
}
