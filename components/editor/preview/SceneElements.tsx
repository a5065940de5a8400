import type { CSSProperties, ReactNode } from 'react';
import { writeFittedImage } from '@/lib/generator/scene/markup';
import type { SceneClipPath, SceneElement, SceneImages } from '@/lib/generator/scene/types';

export interface SceneElementsProps {
  readonly elements: readonly SceneElement[];
  /** Without a source, the icon itself is left out. */
  readonly images: Partial<SceneImages>;
  /** Stands for the image of a long shadow. */
  readonly shadow: ReactNode;
}

/** The boxes of a scene as page elements, just as the compositor writes them. */
export function SceneElements({ elements, ...rest }: SceneElementsProps) {
  return elements.map((element) => <Element key={element.key} element={element} {...rest} />);
}

function Element({ element, images, shadow }: Omit<SceneElementsProps, 'elements'> & { element: SceneElement }) {
  const { kind, mask, fill, children } = element;
  if (kind === 'image') {
    // Decoded in place, or another copy of the picture would leave a gap for a frame.
    return images.source && <img src={images.source} alt="" decoding="sync" draggable={false} style={element.style} />;
  }
  const style: CSSProperties = {
    ...element.style,
    ...(mask && images[mask] && { mask: writeFittedImage(images[mask]) }),
    ...(fill && images[fill] && { background: writeFittedImage(images[fill]) }),
  };
  return (
    <div style={style}>
      {fill === 'long-shadow' && shadow}
      <SceneElements elements={children} images={images} shadow={shadow} />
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
