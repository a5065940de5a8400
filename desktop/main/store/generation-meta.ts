import type { GenerationMeta } from '@/desktop/shared/materials';
import { parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { parseStored } from './stored-json';

/** Null when nothing is said: an empty record means no more than a missing one. */
export function normalizeGenerationMeta(value: unknown): GenerationMeta | null {
  if (!isRecord(value)) return null;
  const { userDescription, usage, subUsage, styles } = value;
  const iconSet = value.iconSet === undefined ? undefined : parseIconSetSpec(value.iconSet);
  const meta: GenerationMeta = {
    userDescription: typeof userDescription === 'string' ? userDescription : '',
    usage: typeof usage === 'string' ? usage : null,
    subUsage: typeof subUsage === 'string' ? subUsage : null,
    styles: Array.isArray(styles) ? styles.filter((style) => typeof style === 'string') : [],
    ...(iconSet && { iconSet }),
  };
  const says = meta.userDescription || meta.usage !== null || meta.subUsage !== null || meta.styles.length > 0;
  return says || iconSet ? meta : null;
}

export const readGenerationMeta = (stored: string | null): GenerationMeta | null =>
  normalizeGenerationMeta(parseStored(stored));

export function writeGenerationMeta(value: unknown): string | null {
  const meta = normalizeGenerationMeta(value);
  return meta && JSON.stringify(meta);
}
