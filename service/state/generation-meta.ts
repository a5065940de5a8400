// The data of a request that its image keeps. Clients recognise an order by it if the response was lost.
import { type IconSetSpec, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord, nonEmptyText, nonEmptyTextOrNull } from '@/lib/utils/records';

export interface GenerationMeta {
  readonly userDescription: string;
  readonly usage: string | null;
  readonly subUsage: string | null;
  readonly styles: readonly string[];
  readonly iconSet?: IconSetSpec;
}

export function createGenerationMeta(
  fields: Readonly<Record<string, unknown>>,
  fallbackDescription: string,
  iconSet?: IconSetSpec,
): GenerationMeta {
  const { userDescription, usage, subUsage, styles } = fields;
  return {
    userDescription: nonEmptyText(userDescription) ?? fallbackDescription,
    usage: nonEmptyTextOrNull(usage),
    subUsage: nonEmptyTextOrNull(subUsage),
    styles: Array.isArray(styles) ? styles.filter((style) => typeof style === 'string') : [],
    ...(iconSet && { iconSet }),
  };
}

/** Parses the metadata of an uploaded AI image. Null when it is invalid. */
export function parseGenerationMeta(text: string): GenerationMeta | null {
  try {
    const value: unknown = JSON.parse(text);
    if (!isRecord(value) || typeof value.userDescription !== 'string') return null;
    const iconSet = value.iconSet === undefined ? undefined : parseIconSetSpec(value.iconSet);
    if (value.iconSet !== undefined && !iconSet) return null;
    return createGenerationMeta(value, value.userDescription, iconSet);
  } catch {
    return null;
  }
}
