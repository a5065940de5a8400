import type { CSSProperties, ReactNode } from 'react';
import type { SceneClipPath, SceneElement } from '@/lib/generator/scene/types';
import type { GlassImages } from './use-glass-images';

export interface SceneElementsProps {
  readonly elements: readonly SceneElement[];
  /** The URL of the image. Without one, the icon itself is left out. */
  readonly source: string | undefined;
  readonly glass: GlassImages | null;
  /** Rendered in place of the long shadow's image. */
  readonly shadow: ReactNode;
}

/** Renders the boxes of a scene as DOM elements, in the same way as the compositor. */
export function SceneElements({ elements, ...rest }: SceneElementsProps) {
  return elements.map((element) => <Element key={element.key} element={element} {...rest} />);
}

function Element({ element, ...scene }: Omit<SceneElementsProps, 'elements'> & { element: SceneElement }) {
  const { kind, mask, fill, children } = element;
  const { source, glass, shadow } = scene;
  if (kind === 'image') {
    // Decoded synchronously because a switch to another copy of the image would otherwise leave a gap for a frame.
    return source && <img src={source} alt="" decoding="sync" draggable={false} style={element.style} />;
  }
  const style: CSSProperties = {
    ...element.style,
    ...(mask && { mask: glass?.[mask] }),
    ...(fill && { background: glass?.[fill] }),
  };
  return (
    <div style={style}>
      {fill === 'long-shadow' && shadow}
      <SceneElements elements={children} {...scene} />
    </div>
  );
}

export function SceneClipPaths({ paths }: { readonly paths: readonly SceneClipPath[] }) {
  return (
    <svg aria-hidden="true" className="absolute size-0">
      <defs>
        {paths.map(({ id, path, transform }) => (
          <clipPath key={id} id={id} clipPathUnits="objectBoundingBox">
            <path d={path} transform={transform} />
          </clipPath>
        ))}
      </defs>
    </svg>
  );
}
