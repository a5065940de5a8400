import { createContext } from './strip-canvas';
import { STRIP_ROWS, type StripImage } from './strip-image';

/** Sides grow in steps of as many pixels, so that a window that is being resized doesn't redraw it with each frame. */
const STEP = 256;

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
      const rows = createContext(image.width, STRIP_ROWS + 2 * Math.ceil(1 / scale));
      for (const index of changed) this.drawStrip(image, index, rows);
      this.drawn = this.context.getImageData(0, 0, width, height);
    }
    this.image = image;
    return this.drawn;
  }

  /** Draws whole rows only. What a row needs of the strips beside comes along, so that no seam shows. */
  private drawStrip(image: StripImage, index: number, rows: OffscreenCanvasRenderingContext2D): void {
    const { width, height } = this.context.canvas;
    const scale = height / image.height;
    const first = index * STRIP_ROWS;
    const top = Math.floor(first * scale);
    const bottom = Math.min(height, Math.ceil((first + STRIP_ROWS) * scale));
    const from = Math.max(0, Math.floor(top / scale));
    const to = Math.min(image.height, Math.ceil(bottom / scale));
    for (let at = Math.floor(from / STRIP_ROWS); at * STRIP_ROWS < to; at++) {
      const strip = image.strips[at];
      if (!strip) break;
      const start = at * STRIP_ROWS;
      const skipped = Math.max(0, from - start);
      const count = to - start - skipped;
      rows.putImageData(new ImageData(strip, image.width), 0, start - from, 0, skipped, image.width, count);
    }
    this.context.clearRect(0, top, width, bottom - top);
    const rowCount = (bottom - top) / scale;
    this.context.drawImage(rows.canvas, 0, top / scale - from, image.width, rowCount, 0, top, width, bottom - top);
  }
}
