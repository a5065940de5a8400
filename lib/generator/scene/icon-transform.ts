// How the icon's picture lies in its shape. Page elements get it as a text, and whoever paints the picture reads the same
// text: else its glass or its shadow would show another icon.
import type { ProcessingOptions } from '../processing-options';

export function writeIconTransform({ iconScale, iconRotation }: ProcessingOptions): string {
  return [`scale(${iconScale / 100})`, ...(iconRotation ? [`rotate(${iconRotation}deg)`] : [])].join(' ');
}

/** Workers have no parser for transforms. `size` is that of the element. */
export function readTransform(text: string, size: number): DOMMatrix {
  const matrix = new DOMMatrix();
  for (const [, name, values = ''] of text.matchAll(/(\w+)\(([^)]*)\)/g)) {
    const numbers = values.split(/[ ,]+/).map(Number.parseFloat);
    const [x = 0, y] = numbers;
    if (name === 'matrix') matrix.multiplySelf(new DOMMatrix(numbers));
    else if (name === 'scale') matrix.scaleSelf(x, y);
    else if (name === 'rotate') matrix.rotateSelf(x);
    else if (name === 'translate') matrix.translateSelf((x * size) / 100, ((y ?? 0) * size) / 100);
    else throw new Error(`Nobody paints "${name}" in a transform yet.`);
  }
  return matrix;
}

export function applyTransform(context: OffscreenCanvasRenderingContext2D, text: string, size: number): void {
  const { a, b, c, d, e, f } = readTransform(text, size);
  context.transform(a, b, c, d, e, f);
}
