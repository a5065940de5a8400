import { createChunk, PNG_SIGNATURE } from '@/lib/generator/raster/png-writer';
import { joinBytes } from '@/lib/utils/image/file-bytes';
import type { AnimationFrame } from '../crops';

interface PngContent {
  readonly header: Uint8Array;
  readonly data: readonly Uint8Array[];
}

/** An animated PNG that plays forever. */
export async function encodeApng(frames: readonly AnimationFrame[], signal?: AbortSignal): Promise<Blob> {
  if (frames.length < 2 || frames.length > 16) throw new Error('Animation needs 2–16 frames');
  const parts = [Uint8Array.from(PNG_SIGNATURE)];
  let firstHeader: Uint8Array | undefined;
  let sequence = 0;
  for (const { png, durationMs } of frames) {
    signal?.throwIfAborted();
    const { header, data } = readPng(new Uint8Array(await png.arrayBuffer()));
    const isFirst = !firstHeader;
    firstHeader ??= header;
    if (isFirst) parts.push(createChunk('IHDR', header), createChunk('acTL', writeNumbers(frames.length, 0)));
    if (firstHeader.some((byte, index) => byte !== header[index])) throw new Error('Animation frame formats differ');
    parts.push(createChunk('fcTL', writeFrameControl(sequence++, header, durationMs)));
    for (const pixels of data) {
      parts.push(
        isFirst ? createChunk('IDAT', pixels) : createChunk('fdAT', joinBytes([writeNumbers(sequence++), pixels])),
      );
    }
  }
  signal?.throwIfAborted();
  return new Blob([...parts, createChunk('IEND', new Uint8Array())], { type: 'image/apng' });
}

function readPng(file: Uint8Array): PngContent {
  const view = new DataView(file.buffer, file.byteOffset, file.length);
  const chunks: { readonly type: string; readonly data: Uint8Array }[] = [];
  for (let offset = PNG_SIGNATURE.length; offset + 12 <= file.length; ) {
    const end = offset + 8 + view.getUint32(offset);
    if (end + 4 > file.length) throw new Error('Invalid PNG frame');
    chunks.push({
      type: String.fromCharCode(...file.subarray(offset + 4, offset + 8)),
      data: file.subarray(offset + 8, end),
    });
    offset = end + 4;
  }
  const [header] = chunks;
  const data = chunks.filter(({ type }) => type === 'IDAT').map((chunk) => chunk.data);
  if (header?.type !== 'IHDR' || data.length === 0) throw new Error('Invalid PNG frame');
  return { header: header.data, data };
}

/** The frame covers the whole image, and replaces the previous one. */
function writeFrameControl(sequence: number, header: Uint8Array, durationMs: number): Uint8Array {
  const control = new Uint8Array(26);
  control.set(writeNumbers(sequence));
  control.set(header.subarray(0, 8), 4); // width and height
  const view = new DataView(control.buffer);
  view.setUint16(20, Math.min(65_535, Math.max(1, durationMs)));
  view.setUint16(22, 1000);
  return control;
}

function writeNumbers(...numbers: readonly number[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(4 * numbers.length));
  for (const [index, number] of numbers.entries()) view.setUint32(4 * index, number);
  return new Uint8Array(view.buffer);
}
