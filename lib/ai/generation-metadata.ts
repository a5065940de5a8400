import type { GenerationMeta } from '@/desktop/shared/materials';
import { isRecord, toText } from '@/lib/utils/records';
import { parseIconSetSpec } from '../icon-set/icon-set-spec';
import { normalizeIconStyleId, validStyleIds } from './icon-styles';
import { normalizeSubUsageId, normalizeUsageId } from './usages';

/**
 * Reads how an image was requested from loose input such as an agent's arguments. Names become ids, and unknown values
 * are left out. Undefined when nothing remains.
 */
export function normalizeGenerationMetadata(value: unknown): GenerationMeta | undefined {
  if (!isRecord(value)) return undefined;
  const userDescription = toText(value.userDescription);
  const usage = normalizeUsageId(value.usage);
  const subUsage = normalizeSubUsageId(value.subUsage, usage);
  const styles = Array.isArray(value.styles) ? value.styles.flatMap(readStyle) : [];
  const iconSet = parseIconSetSpec(value.iconSet);
  if (!userDescription && !usage && styles.length === 0 && !iconSet) return undefined;
  return { userDescription, usage, subUsage, styles, ...(iconSet && { iconSet }) };
}

function readStyle(value: unknown): string[] {
  const id = typeof value === 'string' ? normalizeIconStyleId(value) : '';
  return validStyleIds.has(id) ? [id] : [];
}

/** Merges two records field by field: `fallback` fills the gaps in `primary`. */
export function mergeGenerationMetadata(
  primary: GenerationMeta | null | undefined,
  fallback: GenerationMeta | null | undefined,
): GenerationMeta | undefined {
  if (!primary || !fallback) return primary ?? fallback ?? undefined;
  return normalizeGenerationMetadata({
    userDescription: primary.userDescription || fallback.userDescription,
    usage: primary.usage ?? fallback.usage,
    subUsage: primary.subUsage ?? fallback.subUsage,
    styles: primary.styles.length > 0 ? primary.styles : fallback.styles,
    iconSet: mergeIconSets(primary.iconSet, fallback.iconSet),
  });
}

/** Prefers the fallback's edits, so that renamed and deleted icons stay renamed and deleted. */
function mergeIconSets(primary: GenerationMeta['iconSet'], fallback: GenerationMeta['iconSet']) {
  return primary && fallback?.edits ? { ...primary, edits: fallback.edits } : (primary ?? fallback);
}

export function generationMetadataFromPrompt(prompt: string | null | undefined): GenerationMeta | undefined {
  return normalizeGenerationMetadata({ userDescription: prompt });
}
