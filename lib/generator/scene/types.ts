// A styled icon as a tree of boxes. The compositor draws it; the live preview shows the same tree as page elements, so
// that both agree on every rule.
import type { CSSProperties } from 'react';

/** The images that the glass effect derives from the source. */
export type GlassImageName =
  'glass-source' | 'rim' | 'top-rim' | 'specular' | 'undershine' | 'ambient' | 'frosted' | 'refracted';

export type SceneImageName = 'source' | GlassImageName | 'glass' | 'long-shadow';

/** An outline in the unit square of the element that it clips. */
export interface SceneClipPath {
  readonly id: string;
  readonly path: string;
  readonly transform?: string | undefined;
}

/** The CSS that canvas painters support. Other properties would show in the preview and be missing from exports. */
export interface SceneStyle
  extends Pick<
    CSSProperties,
    'inset' | 'transform' | 'clipPath' | 'background' | 'filter' | 'opacity' | LayoutProperty
  > {
  readonly mixBlendMode?: 'normal' | 'screen' | 'multiply';
}

/** Only page elements need these properties because canvas painters have this layout built in. */
type LayoutProperty =
  | 'position'
  | 'zIndex'
  | 'width'
  | 'height'
  | 'objectFit'
  | 'display'
  | 'alignItems'
  | 'justifyContent'
  | 'transformOrigin'
  | 'isolation'
  | 'imageRendering';

export interface SceneElement {
  /** Unique among siblings, and independent of the ids of layers. */
  readonly key: string;
  /** An image element shows the source; everything else is a plain box. */
  readonly kind: 'box' | 'image';
  readonly style: SceneStyle;
  /** The image whose alpha masks the element, fitted inside and centred. */
  readonly mask?: SceneImageName;
  /** The image that fills the element, fitted inside and centred. */
  readonly fill?: SceneImageName;
  /** A single image that looks like all the children, for painters that have it. */
  readonly flat?: SceneImageName;
  readonly children: readonly SceneElement[];
}

export interface IconScene {
  readonly clipPaths: readonly SceneClipPath[];
  /** Bottom to top, each with its z-index. */
  readonly elements: readonly SceneElement[];
}
