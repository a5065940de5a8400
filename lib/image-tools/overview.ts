import { createContext } from './context';
import { STRIP_ROWS, type StripImage } from './strip-image';

/** Sides grow in steps of as many pixels, so that a window that is being resized doesn't redraw it with each frame. */
const STEP = 256;
/** Of a much larger image, as many pixels on each side make one of the overview. */
const SAMPLES = 2.5;

/** An image about as large as it is shown: small enough to change with every frame. */
export class Overview {
  private context = createContext(1, 1);
  private image: StripImage | null = null;
  private drawn: ImageData | null = null;

  /** The image's pixels, scaled so that its longer side has at least `side` of them, if the image has as many. */
  draw(image: StripImage, side: number): ImageData {
    const longer = Math.max(image.width, image.height);
    const scale = Math.min(1, (Math.ceil(side / STEP) * STEP) / longer);
    const width = Math.max(1, Math.round(image.width * scale));
    const height = Math.max(1, Math.round(image.height * scale));
    const { canvas } = this.context;
    if (canvas.width !== width || canvas.height !== height) {
      this.context = createContext(width, height);
      this.context.imageSmoothingQuality = 'high';
      this.image = null;
    }
    const changed = image.strips.flatMap((strip, index) => (strip === this.image?.strips[index] ? [] : [index]));
    if (!this.drawn || changed.length > 0) {
      // A power of two, at most a strip's rows: so strips stay whole.
      const step = Math.min(STRIP_ROWS, 2 ** Math.max(0, Math.floor(Math.log2(1 / scale / SAMPLES))));
      const rows = createContext(Math.ceil(image.width / step), 3 * STRIP_ROWS);
      for (const index of changed) this.drawStrip(image, index, step, rows);
      this.drawn = this.context.getImageData(0, 0, width, height);
    }
    this.image = image;
    return this.drawn;
  }

  /** Draws whole rows only. What a row needs of the strips beside comes along, so that no seam shows. */
  private drawStrip(image: StripImage, index: number, step: number, rows: OffscreenCanvasRenderingContext2D): void {
    const { width, height } = this.context.canvas;
    const scale = height / image.height;
    const first = index * STRIP_ROWS;
    const top = Math.floor(first * scale);
    const bottom = Math.min(height, Math.ceil((first + STRIP_ROWS) * scale));
    const above = Math.max(0, index - 1);
    for (const [place, strip] of image.strips.slice(above, index + 2).entries()) {
      rows.putImageData(thinOut(strip, image.width, step), 0, (place * STRIP_ROWS) / step);
    }
    this.context.clearRect(0, top, width, bottom - top);
    const start = (top / scale - above * STRIP_ROWS) / step;
    const [columns, count] = [image.width / step, (bottom - top) / scale / step];
    this.context.drawImage(rows.canvas, 0, start, columns, count, 0, top, width, bottom - top);
  }
}

/** Every so many pixels of a strip, in both directions. */
function thinOut(strip: Uint8ClampedArray<ArrayBuffer>, width: number, step: number): ImageData {
  if (step === 1) return new ImageData(strip, width);
  const pixels = new Uint32Array(strip.buffer, strip.byteOffset, strip.length / 4);
  const columns = Math.ceil(width / step);
  const kept = new Uint32Array(columns * Math.ceil(pixels.length / width / step));
  let at = 0;
  for (let row = 0; row < pixels.length; row += step * width) {
    for (let x = 0; x < width; x += step) kept[at++] = pixels[row + x] ?? 0;
  }
  return new ImageData(new Uint8ClampedArray(kept.buffer), columns);
}
