// Decodes and resizes images for the tray and for thumbnails.
import sharp, { type Sharp } from 'sharp';
import type { Images, ShellImage, Size } from './types';

class RasterImage implements ShellImage {
  isTemplate = false;

  constructor(
    readonly size: Size,
    private readonly png: Uint8Array,
  ) {}

  get isEmpty(): boolean {
    return this.png.length === 0;
  }

  async resize(size: Size): Promise<ShellImage> {
    return this.isEmpty ? this : encode(sharp(this.png).resize(size.width, size.height, { fit: 'fill' }));
  }

  toPng(): Uint8Array {
    return this.png;
  }
}

async function encode(image: Sharp): Promise<ShellImage> {
  const { data, info } = await image.png().toBuffer({ resolveWithObject: true });
  return new RasterImage({ width: info.width, height: info.height }, data);
}

const empty = (): ShellImage => new RasterImage({ width: 0, height: 0 }, new Uint8Array());

export const images: Images = {
  empty,
  load: (file) => encode(sharp(file)).catch(empty),
  thumbnail: (file, size) =>
    encode(sharp(file).resize(size.width, size.height, { fit: 'inside', withoutEnlargement: true })).catch(empty),
};
