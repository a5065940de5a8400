// Single icons of a set, cut out of its sheets.
import { type IconSetSpec, iconSetIconFileName } from './icon-set-spec';

/** A complete frame, not just the changes since the previous one. All frames of an animation have the same size. */
export interface AnimationFrame {
  readonly png: Blob;
  readonly durationMs: number;
}

export interface AnimatedIconCrop {
  readonly frames: readonly AnimationFrame[];
  /** The frames as a looping image for display. */
  readonly preview: Blob;
}

/** An icon's place in a set, whether its image is available or not. */
export interface IconSetCell {
  /** The index in the set, or in the sheet while the sheet has no place in a set. */
  readonly index: number;
  readonly name: string;
  /** Without extension. Derived from name and index. */
  readonly fileName: string;
  /** The sheet and the cell whose edits (name and deletion) apply to this icon. */
  readonly sourceId?: string;
  readonly sourceIndex?: number;
}

/** An icon whose latest image is unavailable. */
export interface UnreadableIcon extends IconSetCell {
  readonly reason: string;
  /** Set when loading the image again may help. Otherwise it is unusable, and must be generated again. */
  readonly canReload: boolean;
  /** Set when the crops include an older image of the icon. */
  readonly hasOlderImage: boolean;
  /** Set when the whole sheet is unreadable. All its icons can then be generated again for the price of one. */
  readonly isWholeSheet: boolean;
}

export interface IconSetCrop extends IconSetCell {
  /** Side in pixels. */
  readonly size: number;
  readonly monochrome: boolean;
  /** For an animated icon, its first frame. */
  readonly png: Blob;
  /** The SVG from an SVG sheet, or the traced outlines of `png`. */
  readonly svg?: string;
  /** Set when `svg` comes from the sheet and wasn't traced. */
  readonly nativeSvg?: boolean;
  readonly animation?: AnimatedIconCrop;
}

/** The properties of a sheet that crops depend on. */
export interface IconSetCropSheet {
  readonly id: string;
  readonly url: string;
  readonly generationMeta: { readonly iconSet: IconSetSpec };
}

export function describeIcon({ icons, appearance }: IconSetSpec, index: number) {
  const name = icons[index] ?? '';
  return { index, name, fileName: iconSetIconFileName(name, index), monochrome: appearance === 'monochrome' };
}

/** Applies the names and deletions that are stored with the sheets. The remaining icons keep their index. */
export function applyIconSetEdits<Icon extends IconSetCell>(
  icons: readonly Icon[],
  sheets: readonly Pick<IconSetCropSheet, 'id' | 'generationMeta'>[],
): Icon[] {
  const specs = new Map(sheets.map(({ id, generationMeta }) => [id, generationMeta.iconSet]));
  return icons.flatMap((icon) => {
    const edit = specs.get(icon.sourceId ?? '')?.edits?.[icon.sourceIndex ?? 0];
    if (edit?.deleted) return [];
    const name = edit?.name ?? icon.name;
    return [{ ...icon, name, fileName: iconSetIconFileName(name, icon.index) }];
  });
}
