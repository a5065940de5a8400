// Simulates the AI image tools with simple image processing, such that each result shows what was ordered.
import sharp, { type Sharp } from 'sharp';
import { hashText } from './icons';
import { decodeImage, type ImageFile } from './image-file';

async function toPngFile(image: Sharp): Promise<ImageFile> {
  const { data, info } = await image.png({ compressionLevel: 4 }).toBuffer({ resolveWithObject: true });
  return { bytes: data, mimeType: 'image/png', width: info.width, height: info.height };
}

/** Shifts the hue by an angle that depends on the prompt. */
export const drawEdit = (source: ImageFile, prompt: string): Promise<ImageFile> =>
  toPngFile(decodeImage(source).modulate({ hue: 40 + (hashText(prompt) % 280) }));

export const drawUpscale = (source: ImageFile, factor: number): Promise<ImageFile> =>
  toPngFile(
    decodeImage(source).resize(Math.round(source.width * factor), Math.round(source.height * factor), { fit: 'fill' }),
  );

const VECTOR_SIDE = 48;

/** Draws each horizontal run of one colour as a rectangle. */
export async function drawVectorization(source: ImageFile): Promise<ImageFile> {
  const pixels = await decodeImage(source)
    .resize(VECTOR_SIDE, VECTOR_SIDE, { fit: 'contain', background: '#0000' })
    .ensureAlpha()
    .raw()
    .toBuffer();
  const colorAt = (index: number) =>
    (pixels[index * 4 + 3] ?? 0) < 128 ? null : `#${pixels.toString('hex', index * 4, index * 4 + 3)}`;
  const shapes: string[] = [];
  for (let y = 0; y < VECTOR_SIDE; y++) {
    let start = 0;
    for (let x = 1; x <= VECTOR_SIDE; x++) {
      const color = colorAt(y * VECTOR_SIDE + start);
      if (x < VECTOR_SIDE && colorAt(y * VECTOR_SIDE + x) === color) continue;
      if (color) shapes.push(`<rect x="${start}" y="${y}" width="${x - start}" height="1" fill="${color}"/>`);
      start = x;
    }
  }
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="1024" viewBox="0 0 ${VECTOR_SIDE} ${VECTOR_SIDE}" shape-rendering="crispEdges">${shapes.join('')}</svg>`;
  return { bytes: Buffer.from(svg), mimeType: 'image/svg+xml', width: 1024, height: 1024 };
}

const LEVELS = 2551;

/** Splits the image into layers by brightness, from dark to bright. All layers together give the original image. */
export async function drawLayers(source: ImageFile, count: number): Promise<ImageFile[]> {
  const { data, info } = await decodeImage(source)
    .ensureAlpha()
    .toColourspace('srgb')
    .raw()
    .toBuffer({ resolveWithObject: true });
  const pixels = new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
  const isVisible = (pixel: number) => pixel >>> 24 > 0;
  const bands = divideLevels(pixels.filter(isVisible), count);
  const layers = Array.from({ length: count }, () => new Uint32Array(pixels.length));
  for (let index = 0; index < pixels.length; index++) {
    const pixel = pixels[index] ?? 0;
    const layer = layers[bands[getLevel(pixel)] ?? 0];
    if (layer) layer[index] = pixel;
  }
  const raw = { width: info.width, height: info.height, channels: 4 } as const;
  return Promise.all(layers.map((layer) => toPngFile(sharp(Buffer.from(layer.buffer), { raw }))));
}

/** Assigns the brightness levels to bands of about as many pixels each, none of them empty unless unavoidable. */
function divideLevels(pixels: Uint32Array, count: number): Uint8Array {
  const sizes = new Uint32Array(LEVELS);
  for (const pixel of pixels) sizes[getLevel(pixel)] = (sizes[getLevel(pixel)] ?? 0) + 1;
  const bands = new Uint8Array(LEVELS);
  let darker = 0;
  for (const [level, size] of sizes.entries()) {
    bands[level] = Math.min(Math.floor(((darker + size / 2) * count) / pixels.length), count - 1);
    darker += size;
  }
  return bands;
}

/** The brightness of a pixel whose lowest byte is red. */
const getLevel = (pixel: number): number => (pixel & 255) * 3 + ((pixel >>> 8) & 255) * 6 + ((pixel >>> 16) & 255);
