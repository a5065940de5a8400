// Decodes and resizes images for the tray and for thumbnails.
import type { Sharp } from 'sharp';
import type { Images, ShellImage, Size } from './types';

/** Loads the decoder with the first image, so that windows don't have to wait for it. */
const decode = async (source: string | Uint8Array): Promise<Sharp> =>
  (await import('sharp')).default(source, { limitInputPixels: false }); // sharp's own limit is lower than that of pages

class RasterImage implements ShellImage {
  constructor(
    readonly size: Size,
    private readonly png: Uint8Array,
    public isTemplate = false,
  ) {}

  get isEmpty(): boolean {
    return this.png.length === 0;
  }

  async resize(size: Size): Promise<ShellImage> {
    if (this.isEmpty) return this;
    const image = await decode(this.png);
    return encode(image.resize(size.width, size.height, { fit: 'fill' }), this.isTemplate);
  }

  toPng(): Uint8Array {
    return this.png;
  }
}

async function encode(image: Sharp, isTemplate = false): Promise<ShellImage> {
  const { data, info } = await image.png().toBuffer({ resolveWithObject: true });
  return new RasterImage({ width: info.width, height: info.height }, data, isTemplate);
}

const empty = (): ShellImage => new RasterImage({ width: 0, height: 0 }, new Uint8Array());

export interface Pixels extends Size {
  /** Four bytes per pixel: alpha, red, green, blue. */
  readonly argb: Buffer;
}

/** Returns the pixels in the format that Linux desktops expect. */
export async function readPixels(image: ShellImage): Promise<Pixels> {
  const { data, info } = await (await decode(image.toPng())).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  for (let pixel = 0; pixel < data.length; pixel += 4) {
    const rgba = data.readUInt32BE(pixel);
    data.writeUInt32BE(((rgba >>> 8) | (rgba << 24)) >>> 0, pixel);
  }
  return { width: info.width, height: info.height, argb: data };
}

/** Turns photos upright. */
const open = async (file: string) => (await decode(file)).autoOrient();

const fitInto = (image: Sharp, { width, height }: Size): Sharp =>
  image.resize(width, height, { fit: 'inside', withoutEnlargement: true });

export const images: Images = {
  empty,
  load: (file) =>
    open(file)
      .then((image) => encode(image))
      .catch(empty),
  thumbnail: (file, size) =>
    open(file)
      .then((image) => encode(fitInto(image, size)))
      .catch(empty),
  preview: (file, size) =>
    open(file)
      .then((image) => fitInto(image, size).webp({ quality: 90, effort: 0 }).toBuffer())
      .then((bytes) => new Uint8Array(bytes))
      .catch(() => null),
};
