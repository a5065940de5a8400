// A styled icon as a tree of boxes. The compositor draws it; the live preview shows the same tree as page elements, so
// that both agree on every rule.
import type { CSSProperties } from 'react';

/** What the glass treatment made of the source. */
export type GlassImageName =
  'glass-source' | 'rim' | 'top-rim' | 'specular' | 'undershine' | 'ambient' | 'frosted' | 'refracted';

/** The images that a scene refers to. */
export type SceneImageName = 'source' | GlassImageName | 'glass' | 'long-shadow';

/** An outline in the unit square of the element that it clips. */
export interface SceneClipPath {
  readonly id: string;
  readonly path: string;
  readonly transform?: string | undefined;
}

/** What painters heed. Pages would show more, and exports would lack it. */
export interface SceneStyle
  extends Pick<
    CSSProperties,
    'inset' | 'transform' | 'clipPath' | 'background' | 'filter' | 'opacity' | LayoutProperty
  > {
  readonly mixBlendMode?: 'normal' | 'screen' | 'multiply';
}

/** These put page elements where painters have them anyway. */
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
  /** Names the element among its siblings, whatever the layers are called. */
  readonly key: string;
  /** An image element shows the source; everything else is a plain box. */
  readonly kind: 'box' | 'image';
  readonly style: SceneStyle;
  /** The image whose alpha masks the element, fitted inside and centred. */
  readonly mask?: SceneImageName;
  /** The image that fills the element, fitted inside and centred. */
  readonly fill?: SceneImageName;
  /** The image that shows the same as all the children, for painters that have it. */
  readonly flat?: SceneImageName;
  readonly children: readonly SceneElement[];
}

export interface IconScene {
  readonly clipPaths: readonly SceneClipPath[];
  /** Bottom to top; each has its stacking index. */
  readonly elements: readonly SceneElement[];
}
