import { createContext } from './context';
import { STRIP_ROWS, type StripImage } from './strip-image';
import { sampleStrip } from './strip-sample';

/** The overview grows in steps of this many pixels, so that it isn't redrawn in each frame of a window resize. */
const STEP = 64;
/** The minimum resolution of the sample relative to the overview, if the image and `MAX_SAMPLE_SIDE` allow it. */
const OVERSAMPLING = 1.5;
/** Larger samples can't be scaled without a noticeable delay. */
const MAX_SAMPLE_SIDE = 3000;

/** An image at about its display size, and so small enough to change in every frame. */
export class Overview {
  private image: StripImage | null = null;
  private drawn = createContext(1, 1);
  private pixels: ImageData | null = null;
  /** A subset of the image's pixels, small enough to be scaled quickly. */
  private sample = createContext(1, 1);

  /** Scales the image so that its longer side has at least `side` pixels, unless the image itself has fewer. */
  draw(image: StripImage, side: number): ImageData {
    const scale = Math.min(1, (Math.ceil(side / STEP) * STEP) / Math.max(image.width, image.height));
    const width = Math.max(1, Math.round(image.width * scale));
    const height = Math.max(1, Math.round(image.height * scale));
    if (this.pixels?.width !== width || this.pixels.height !== height) this.pixels = null;
    if (this.pixels && this.image === image) return this.pixels;

    // A power of two, and at most the rows of a strip, so that each strip can be sampled on its own.
    const exponentForQuality = Math.floor(Math.log2(1 / scale / OVERSAMPLING));
    const exponentForSpeed = Math.ceil(Math.log2(Math.max(image.width, image.height) / MAX_SAMPLE_SIDE));
    const step = Math.min(STRIP_ROWS, 2 ** Math.max(0, exponentForQuality, exponentForSpeed));
    this.takeSample(image, step);
    if (!this.pixels) this.drawn = createContext(width, height);
    this.drawn.imageSmoothingQuality = 'high';
    this.drawn.clearRect(0, 0, width, height);
    this.drawn.drawImage(this.sample.canvas, 0, 0, image.width / step, image.height / step, 0, 0, width, height);
    this.pixels = this.drawn.getImageData(0, 0, width, height);
    return this.pixels;
  }

  private takeSample(image: StripImage, step: number): void {
    const [columns, rows] = [Math.ceil(image.width / step), Math.ceil(image.height / step)];
    const { canvas } = this.sample;
    if (canvas.width !== columns || canvas.height !== rows) {
      this.sample = createContext(columns, rows);
      this.image = null;
    }
    for (const [index, strip] of image.strips.entries()) {
      if (strip === this.image?.strips[index]) continue;
      this.sample.putImageData(sampleStrip(strip, image.width, step), 0, (index * STRIP_ROWS) / step);
    }
    this.image = image;
  }
}
