import type { EraserOperation, Point } from '@/lib/image-tools/magic-eraser';
import type { MagicEraserRequest, MagicEraserResult } from '@/lib/image-tools/magic-eraser-messages';
import { joinStrips, replaceStrips, STRIP_ROWS, type StripImage } from '@/lib/image-tools/strip-image';

export const createMagicEraserWorker = () =>
  new Worker(new URL('../../../../lib/image-tools/magic-eraser.worker.ts', import.meta.url), { type: 'module' });

/** Resolves to the erased image, or to null when nothing has changed. Supports only one request at a time. */
export async function runMagicEraser(
  worker: Worker,
  image: StripImage,
  operation: EraserOperation,
): Promise<StripImage | null> {
  const [first, end] = findStrips(image, operation);
  const imageData = await joinStrips(image, first, end);
  const result = await runWorker(worker, { ...moveUp(operation, first * STRIP_ROWS), imageData });
  if (result.type === 'error') throw new Error(result.message);
  return result.hasChanges ? replaceStrips(image, first, result.imageData) : null;
}

function runWorker(worker: Worker, request: MagicEraserRequest): Promise<MagicEraserResult> {
  const { promise, resolve, reject } = Promise.withResolvers<MagicEraserResult>();
  worker.onmessage = ({ data }: MessageEvent<MagicEraserResult>) => resolve(data);
  worker.onerror = ({ message }) => reject(new Error(message || 'Worker error'));
  worker.postMessage(request, [request.imageData.data.buffer]);
  return promise;
}

/** Returns the strips that an operation can reach. Only those are sent to the worker. A fill may reach all. */
function findStrips({ strips }: StripImage, operation: EraserOperation): [first: number, end: number] {
  if (operation.type === 'floodFill') return [0, strips.length];
  const rows = operation.type === 'lasso' ? operation.points.map(({ y }) => y) : [operation.y1, operation.y2];
  // The rows beside the selection are needed to find its edge, and to feather it.
  const reach = (operation.featherRadius ?? 2) + 2;
  const top = rows.reduce((a, b) => Math.min(a, b)) - reach;
  const bottom = rows.reduce((a, b) => Math.max(a, b)) + reach;
  const last = strips.length - 1;
  const first = Math.min(last, Math.max(0, Math.floor(top / STRIP_ROWS)));
  return [first, Math.min(last, Math.max(first, Math.floor(bottom / STRIP_ROWS))) + 1];
}

function moveUp(operation: EraserOperation, rows: number): EraserOperation {
  const move = ({ x, y }: Point) => ({ x, y: y - rows });
  switch (operation.type) {
    case 'floodFill':
      return { ...operation, startY: operation.startY - rows };
    case 'rectangle':
      return { ...operation, y1: operation.y1 - rows, y2: operation.y2 - rows };
    case 'lasso':
      return { ...operation, points: operation.points.map(move) };
  }
}
