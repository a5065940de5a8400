// The transform of the icon's image within its shape, as CSS text. Page elements use the text itself, and canvas
// painters parse it, so that glass and shadow always match the icon.
import type { ProcessingOptions } from '../processing-options';

export function writeIconTransform({ iconScale, iconRotation }: ProcessingOptions): string {
  return [`scale(${iconScale / 100})`, ...(iconRotation ? [`rotate(${iconRotation}deg)`] : [])].join(' ');
}

/** Parses a CSS transform because workers have no parser for it. `size` is the size of the transformed element. */
export function readTransform(text: string, size: number): DOMMatrix {
  const matrix = new DOMMatrix();
  for (const [, name, values = ''] of text.matchAll(/(\w+)\(([^)]*)\)/g)) {
    const numbers = values.split(/[ ,]+/).map(Number.parseFloat);
    const [x = 0, y] = numbers;
    if (name === 'matrix') matrix.multiplySelf(new DOMMatrix(numbers));
    else if (name === 'scale') matrix.scaleSelf(x, y);
    else if (name === 'rotate') matrix.rotateSelf(x);
    else if (name === 'translate') matrix.translateSelf((x * size) / 100, ((y ?? 0) * size) / 100);
    else throw new Error(`Unsupported transform function: "${name}"`);
  }
  return matrix;
}

export function applyTransform(context: OffscreenCanvasRenderingContext2D, text: string, size: number): void {
  const { a, b, c, d, e, f } = readTransform(text, size);
  context.transform(a, b, c, d, e, f);
}
