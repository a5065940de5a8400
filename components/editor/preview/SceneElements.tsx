import type { CSSProperties, ReactNode } from 'react';
import type { SceneClipPath, SceneElement } from '@/lib/generator/scene/types';
import type { GlassImages } from './use-glass-images';

export interface SceneElementsProps {
  readonly elements: readonly SceneElement[];
  /** Address of the picture; without one, the icon itself is left out. */
  readonly source: string | undefined;
  readonly glass: GlassImages | null;
  /** Stands for the image of a long shadow. */
  readonly shadow: ReactNode;
}

/** The boxes of a scene as page elements, just as the compositor writes them. */
export function SceneElements({ elements, ...rest }: SceneElementsProps) {
  return elements.map((element) => <Element key={element.key} element={element} {...rest} />);
}

function Element({ element, ...scene }: Omit<SceneElementsProps, 'elements'> & { element: SceneElement }) {
  const { kind, mask, fill, children } = element;
  const { source, glass, shadow } = scene;
  if (kind === 'image') {
    // Decoded in place, or another copy of the picture would leave a gap for a frame.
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

/** The outlines that the boxes refer to. */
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
