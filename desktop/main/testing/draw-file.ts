// Replaces the page that draws the user's files: the text in a test file determines the result.
import type { ExportWorkerResult } from '@/desktop/shared/export-worker';
import { ImageRefusal } from '@/lib/utils/image/image-refusal';

export const SMALL_IMAGE = new TextEncoder().encode('a small picture');

export async function drawTestFile(file: Uint8Array): Promise<ExportWorkerResult> {
  const text = Buffer.from(file).toString('latin1');
  for (const reason of ['damaged', 'endless'] as const) {
    if (text.includes(reason)) throw new ImageRefusal('The image', reason);
  }
  return { data: SMALL_IMAGE, mimeType: 'image/webp', size: { width: 64, height: 64 } };
}
