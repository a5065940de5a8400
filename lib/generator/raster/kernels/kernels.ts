// The expensive pixel loops as WebAssembly, which is fast from the first call and compiled once for all workers. The
// source is in `assembly`. The hand-written kernels scale an icon to all sizes in less than half the time of
// Pica, the reference in the tests.
import type { PixelImage, Placement, Size } from '../recipes';
import initialize from './kernels.wasm?init';

interface KernelExports extends WebAssembly.Exports {
  readonly memory: WebAssembly.Memory;
  readonly getFreeAddress: () => number;
  readonly measureResize: (size: number, target: number) => number;
  readonly resize: (source: number, size: number, result: number, target: number, work: number) => void;
  readonly measureSharpen: (size: number) => number;
  readonly sharpen: (
    pixels: number,
    size: number,
    amount: number,
    radius: number,
    threshold: number,
    work: number,
  ) => void;
  readonly choosePalette: (
    pixels: number,
    length: number,
    maxColors: number,
    targetError: number,
    rounds: number,
  ) => void;
  readonly getPaletteError: () => number;
  readonly measureDither: (width: number) => number;
  readonly dither: (pixels: number, width: number, height: number, indices: number, work: number) => number;
  readonly getFileColors: () => number;
  readonly place: (
    source: number,
    sourceWidth: number,
    sourceHeight: number,
    result: number,
    width: number,
    height: number,
    left: number,
    top: number,
    placedWidth: number,
    placedHeight: number,
  ) => void;
  readonly writeRgbaRows: (pixels: number, width: number, height: number, rows: number) => void;
  readonly writeOpaqueRows: (pixels: number, width: number, height: number, rows: number) => void;
}

export interface Sharpening {
  /** Percent. */
  readonly amount: number;
  /** Pixels. */
  readonly radius: number;
  /** Levels, 0..255. */
  readonly threshold: number;
}

export interface PaletteSettings {
  readonly maxColors: number;
  /** No more colours are added once the mean squared distance from the original ones is this small. */
  readonly targetError: number;
  /** The number of refinement passes after the first choice of colours. */
  readonly rounds: number;
}

export interface IndexedImage extends Size {
  /** Colours as little-endian RGBA words, translucent ones first. */
  readonly palette: Uint32Array;
  readonly indices: Uint8Array;
}

/** Runs the kernels, on one image at a time. Each instance has its own memory. */
export class ImageKernels {
  private readonly kernels: KernelExports;
  private readonly start: number;
  /** The last scaled base icon. It stays at the start of the memory because the next size is usually made from it. */
  private baseIcon: PixelImage | undefined;

  private constructor(kernels: KernelExports) {
    this.kernels = kernels;
    this.start = kernels.getFreeAddress();
  }

  static async load(): Promise<ImageKernels> {
    const { exports } = await initialize();
    return new ImageKernels(exports as KernelExports);
  }

  /** Scales a base icon, which is square, to `size` pixels a side. */
  scale(baseIcon: PixelImage, size: number, sharpening?: Sharpening): PixelImage {
    const { kernels } = this;
    const isLoaded = this.baseIcon === baseIcon;
    this.baseIcon = baseIcon;
    const work = Math.max(kernels.measureResize(baseIcon.width, size), kernels.measureSharpen(size));
    const [result, free] = this.reserve(size * size * 4, work);
    if (!isLoaded) this.bytes(this.start, baseIcon.data.length).set(baseIcon.data);
    kernels.resize(this.start, baseIcon.width, result, size, free);
    if (sharpening) {
      kernels.sharpen(result, size, sharpening.amount, sharpening.radius, sharpening.threshold, free);
    }
    return this.readImage(result, size, size);
  }

  /** Reduces the image to a palette. `error` is the root mean square distance from its original colours. */
  reduce({ data, width, height }: PixelImage, settings: PaletteSettings): IndexedImage & { readonly error: number } {
    const { kernels } = this;
    const length = width * height;
    const [pixels, indices, work] = this.reserve(data.length, length, kernels.measureDither(width));
    this.bytes(pixels, data.length).set(data);
    kernels.choosePalette(pixels, length, settings.maxColors, settings.targetError, settings.rounds);
    const size = kernels.dither(pixels, width, height, indices, work);
    const palette = new Uint32Array(kernels.memory.buffer, kernels.getFileColors(), size).slice();
    const error = Math.sqrt(kernels.getPaletteError());
    return { width, height, palette, indices: this.bytes(indices, length).slice(), error };
  }

  /** Draws the whole image at the given place on a transparent canvas. */
  place(image: PixelImage, { width, height }: Size, placement: Placement): PixelImage {
    const [source, result] = this.reserve(image.data.length, width * height * 4);
    this.bytes(source, image.data.length).set(image.data);
    this.kernels.place(
      source,
      image.width,
      image.height,
      result,
      width,
      height,
      placement.x,
      placement.y,
      placement.width,
      placement.height,
    );
    return this.readImage(result, width, height);
  }

  /** The rows of a PNG file with alpha. Valid until the next call. */
  writeRgbaRows(image: PixelImage): Uint8Array<ArrayBuffer> {
    return this.writeRows(image, 4, this.kernels.writeRgbaRows);
  }

  /** The rows of a PNG file without alpha, the image laid over white. Valid until the next call. */
  writeOpaqueRows(image: PixelImage): Uint8Array<ArrayBuffer> {
    return this.writeRows(image, 3, this.kernels.writeOpaqueRows);
  }

  private writeRows({ data, width, height }: PixelImage, channels: number, write: KernelExports['writeRgbaRows']) {
    const length = (width * channels + 1) * height;
    // The kernel accesses 16 bytes at a time, even past the last row. Leftovers of an earlier image there could change
    // the choice of that row's filter, and so the file.
    const [pixels, rows] = this.reserve(data.length + 16, length + 16);
    this.bytes(pixels, data.length).set(data);
    this.bytes(pixels + data.length, 16).fill(0);
    write(pixels, width, height, rows);
    return this.bytes(rows, length);
  }

  /** Returns the addresses of memory areas after the base icon, with at least the given lengths. */
  private reserve(firstLength: number, secondLength: number, thirdLength = 0): [number, number, number] {
    const { memory } = this.kernels;
    const align = (address: number) => Math.ceil(address / 16) * 16;
    const first = align(this.start + (this.baseIcon?.data.length ?? 0));
    const second = align(first + firstLength);
    const third = align(second + secondLength);
    const missing = third + thirdLength - memory.buffer.byteLength;
    if (missing > 0) memory.grow(Math.ceil(missing / 65_536));
    return [first, second, third];
  }

  private readImage(address: number, width: number, height: number): PixelImage {
    return { width, height, data: new Uint8ClampedArray(this.bytes(address, width * height * 4)) };
  }

  private bytes(address: number, length: number): Uint8Array<ArrayBuffer> {
    return new Uint8Array(this.kernels.memory.buffer, address, length);
  }
}
