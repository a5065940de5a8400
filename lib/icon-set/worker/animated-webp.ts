import { joinBytes } from '@/lib/utils/image/file-bytes';
import type { AnimationFrame } from '../crops';
import { drawScaled } from './canvas';

/** An animated WebP of `side` × `side` pixels that plays forever. */
export async function encodeAnimatedWebp(
  frames: readonly AnimationFrame[],
  side: number,
  signal?: AbortSignal,
): Promise<Blob> {
  const size = [...writeNumber(side - 1, 3), ...writeNumber(side - 1, 3)];
  const HAS_ALPHA_AND_ANIMATION = 0x12;
  const chunks = [
    writeChunk('VP8X', [HAS_ALPHA_AND_ANIMATION, 0, 0, 0, ...size]),
    writeChunk('ANIM', [0, 0, 0, 0, 0, 0]),
  ];
  for (const { png, durationMs } of frames) {
    signal?.throwIfAborted();
    const REPLACES_ALL = 2;
    const head = [0, 0, 0, 0, 0, 0, ...size, ...writeNumber(durationMs, 3), REPLACES_ALL];
    chunks.push(writeChunk('ANMF', joinBytes([Uint8Array.from(head), await encodePixels(png, side)])));
  }
  signal?.throwIfAborted();
  const content = joinBytes([writeText('WEBP'), ...chunks]);
  return new Blob([writeChunk('RIFF', content)], { type: 'image/webp' });
}

/** Returns the chunks of a still WebP image that contain its pixels. */
async function encodePixels(png: Blob, side: number): Promise<Uint8Array> {
  const { canvas } = await drawScaled(png, side, { message: 'Canvas unavailable' });
  const still = await canvas.convertToBlob({ type: 'image/webp', quality: 1 });
  if (still.type !== 'image/webp') throw new Error('WebP encoding is unavailable');
  const file = new Uint8Array(await still.arrayBuffer());
  const view = new DataView(file.buffer);
  const kept: Uint8Array[] = [];
  for (let offset = 12; offset + 8 <= file.length; ) {
    const length = view.getUint32(offset + 4, true);
    const end = offset + 8 + length + (length % 2);
    if (end > file.length) throw new Error('Invalid WebP frame');
    const type = String.fromCharCode(...file.subarray(offset, offset + 4));
    if (['ALPH', 'VP8 ', 'VP8L'].includes(type)) kept.push(file.subarray(offset, end));
    offset = end;
  }
  if (kept.length === 0) throw new Error('Invalid WebP frame');
  return joinBytes(kept);
}

function writeChunk(type: string, content: ArrayLike<number>): Uint8Array<ArrayBuffer> {
  const chunk = new Uint8Array(8 + content.length + (content.length % 2));
  chunk.set(writeText(type));
  chunk.set(writeNumber(content.length, 4), 4);
  chunk.set(content, 8);
  return chunk;
}

const writeText = (text: string) => new TextEncoder().encode(text);

/** Little-endian. */
const writeNumber = (value: number, bytes: number) =>
  Array.from({ length: bytes }, (_, index) => (value >>> (8 * index)) & 255);
