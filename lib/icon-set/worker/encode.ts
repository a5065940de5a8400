import type { AnimationFrame } from '../crops';
import type { StillFormat } from '../export/formats';
import { removeSheetBackground } from '../sheet-background';
import { encodeAnimatedWebp } from './animated-webp';
import { encodeApng } from './apng';
import { drawScaled } from './canvas';

export type AnimatedFormat = 'apng' | 'webp';

export async function encodeStill(image: Blob | ImageBitmap, side: number, format: StillFormat): Promise<Blob> {
  if (format === 'png') return (await drawScaled(image, side)).canvas.convertToBlob({ type: 'image/png' });
  const context = await drawScaled(image, side, { message: 'Canvas unavailable', willReadFrequently: true });
  switch (format) {
    case 'webp':
      return encodeWebp(context.canvas);
    case 'avif':
      return encodeAvif(context.getImageData(0, 0, side, side));
  }
}

async function encodeWebp(canvas: OffscreenCanvas): Promise<Blob> {
  const file = await canvas.convertToBlob({ type: 'image/webp', quality: 1 });
  if (file.type !== 'image/webp') throw new Error('WebP encoding is unavailable');
  return file;
}

export async function encodeAnimation(
  frames: readonly AnimationFrame[],
  side: number,
  format: AnimatedFormat,
): Promise<Blob> {
  if (format === 'webp') return encodeAnimatedWebp(frames, side);
  const scaled: AnimationFrame[] = [];
  for (const { png, durationMs } of frames) scaled.push({ png: await encodeStill(png, side, 'png'), durationMs });
  return encodeApng(scaled);
}

/** Turns the image black, and its light parts transparent. */
export async function flattenToBlack(image: Blob, side: number): Promise<Blob> {
  const context = await drawScaled(image, side, { willReadFrequently: true });
  const pixels = context.getImageData(0, 0, side, side);
  removeSheetBackground(pixels.data, side, side, true);
  context.putImageData(pixels, 0, 0);
  return context.canvas.convertToBlob({ type: 'image/png' });
}

async function encodeAvif({ data, width, height }: ImageData): Promise<Blob> {
  avif ??= loadAvifEncoder();
  const { encoder, settings } = await avif;
  const file = encoder.encode(new Uint8Array(data.buffer), width, height, settings);
  if (!file) throw new Error('AVIF encoding failed');
  return new Blob([new Uint8Array(file)], { type: 'image/avif' });
}

let avif: ReturnType<typeof loadAvifEncoder> | undefined;

async function loadAvifEncoder() {
  const [{ default: createEncoder }, { defaultOptions }] = await Promise.all([
    // The package's main entry uses threads, which pages don't have.
    import('@jsquash/avif/codec/enc/avif_enc.js'),
    import('@jsquash/avif/meta'),
  ]);
  // Colours keep their full resolution because the edges of flat shapes would otherwise smear.
  const settings = { ...defaultOptions, quality: 90, subsample: 3 };
  return { encoder: await createEncoder({ noInitialRun: true }), settings };
}
