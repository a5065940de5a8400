import { detectImageFormat } from '@/lib/utils/image/image-format';
import { ImageRefusal, MAX_FILE_BYTES, type RefusedImage, readImageRefusal } from '@/lib/utils/image/image-refusal';
import { reportRefusedImages } from '@/stores/refused-images';

const HEAD_LENGTH = 65_536;

/**
 * Imports files one after the other, up to `limit` images. Files that aren't images are skipped and reported by name;
 * any other error ends the import.
 */
export async function importEach<Result>(
  files: readonly File[],
  importFile: (file: File) => Promise<Result>,
  limit = Number.POSITIVE_INFINITY,
): Promise<Result[]> {
  const results: Result[] = [];
  const refused: RefusedImage[] = [];
  try {
    for (const file of files) {
      if (results.length >= limit) break;
      try {
        await assertImageFile(file);
        results.push(await importFile(file));
      } catch (error) {
        const refusal = readImageRefusal(error);
        if (!refusal) throw error;
        refused.push({ fileName: file.name, reason: refusal.reason });
      }
    }
  } finally {
    reportRefusedImages(refused);
  }
  return results;
}

/** Rejects videos, folders and the like before reading them whole. Usual image extensions are trusted. */
async function assertImageFile(file: File): Promise<void> {
  if (file.size > MAX_FILE_BYTES) throw new ImageRefusal(file.name, 'too-long');
  const head = await file
    .slice(0, HEAD_LENGTH)
    .arrayBuffer()
    .catch(() => {
      throw new ImageRefusal(file.name, 'no-file');
    });
  if (file.type.startsWith('image/')) return;
  if (detectImageFormat(new Uint8Array(head)) === 'unknown') throw new ImageRefusal(file.name, 'unknown');
}
