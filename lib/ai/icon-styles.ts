import { ICON_STYLES, type IconStyle } from '@/config/ai/icon-styles';

/** The styles that pickers offer. */
export const VISIBLE_ICON_STYLES = ICON_STYLES.filter((style) => style.visibleInPicker !== false);

export const validStyleIds: ReadonlySet<string> = new Set(ICON_STYLES.map(({ id }) => id));

/** Ids of earlier versions, which stored settings and agents still name. */
export const LEGACY_ICON_STYLE_ALIASES: ReadonlyMap<string, string> = new Map([
  ['glass', 'liquid-glass'],
  ['skeuomorphic', 'soft-skeuomorphic'],
  ['neumorphism', 'soft-skeuomorphic'],
  ['neumorphic', 'soft-skeuomorphic'],
  ['soft-ui', 'soft-skeuomorphic'],
]);

/** The present id of a style. Ids that nobody knows stay as they are. */
export function normalizeIconStyleId<Id extends string | null | undefined>(styleId: Id): Id | string {
  return (styleId && LEGACY_ICON_STYLE_ALIASES.get(styleId)) || styleId;
}

/** Hidden styles are found too. */
export function getIconStyle(styleId: string | null | undefined): IconStyle | undefined {
  const id = normalizeIconStyleId(styleId);
  return ICON_STYLES.find((style) => style.id === id);
}
