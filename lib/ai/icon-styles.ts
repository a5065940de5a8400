import { ICON_STYLES, type IconStyle } from '@/config/ai/icon-styles';

/** The styles that pickers offer. */
export const VISIBLE_ICON_STYLES = ICON_STYLES.filter((style) => style.visibleInPicker !== false);

export const validStyleIds: ReadonlySet<string> = new Set(ICON_STYLES.map(({ id }) => id));

/** Ids from earlier versions, which stored settings and agents still use. */
export const LEGACY_ICON_STYLE_ALIASES: ReadonlyMap<string, string> = new Map([
  ['glass', 'liquid-glass'],
  ['skeuomorphic', 'soft-skeuomorphic'],
  ['neumorphism', 'soft-skeuomorphic'],
  ['neumorphic', 'soft-skeuomorphic'],
  ['soft-ui', 'soft-skeuomorphic'],
]);

/** Replaces an id from an earlier version with the current one. Other ids are returned unchanged. */
export function normalizeIconStyleId<Id extends string | null | undefined>(styleId: Id): Id | string {
  return (styleId && LEGACY_ICON_STYLE_ALIASES.get(styleId)) || styleId;
}

/** Also finds hidden styles. */
export function getIconStyle(styleId: string | null | undefined): IconStyle | undefined {
  const id = normalizeIconStyleId(styleId);
  return ICON_STYLES.find((style) => style.id === id);
}
