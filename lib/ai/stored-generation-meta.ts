import type { GenerationMeta } from '@/desktop/shared/materials';
import { isRecord, textOrNull, toText } from '@/lib/utils/records';
import { parseIconSetSpec } from '../icon-set/icon-set-spec';

/**
 * Reads how an image was requested from a stored record. Usages and styles that this version doesn't know are kept.
 * Null when the record is empty.
 */
export function normalizeGenerationMeta(value: unknown): GenerationMeta | null {
  if (!isRecord(value)) return null;
  const { userDescription, usage, subUsage, styles } = value;
  const iconSet = value.iconSet === undefined ? undefined : parseIconSetSpec(value.iconSet);
  const meta: GenerationMeta = {
    userDescription: toText(userDescription),
    usage: textOrNull(usage),
    subUsage: textOrNull(subUsage),
    styles: Array.isArray(styles) ? styles.filter((style) => typeof style === 'string') : [],
    ...(iconSet && { iconSet }),
  };
  const hasDetails = meta.userDescription || meta.usage !== null || meta.subUsage !== null || meta.styles.length > 0;
  return hasDetails || iconSet ? meta : null;
}
