/** The thumbnail by which users recognise an export in the history. */
import type { IconPackFile } from '@/lib/generator/pack';
import { loadImageElement } from '@/lib/utils/image/prepare-image';

const EDGES = [192, 160, 128, 96, 64];
/** The maximum length of the data URL in characters. Each history record contains one. */
const MAX_LENGTH = 49_152;

/** Returns the largest icon, ignoring bundles and the files that accompany the icons. */
export function chooseHistoryPreview(files: Iterable<IconPackFile>): Blob | null {
  let largest: Blob | null = null;
  let largestMeasure = -1;
  for (const { path, blob, isSideFile } of files) {
    const measure = isSideFile || !/\.(png|webp)$/i.test(path) ? -1 : measureFile(path, blob);
    if (measure > largestMeasure) {
      largest = blob;
      largestMeasure = measure;
    }
  }
  return largest;
}

/** Most file names contain the icon's size. */
function measureFile(path: string, blob: Blob): number {
  const [, width, height] = /(\d+)x(\d+)/.exec(path) ?? [];
  return width && height ? Number(width) * Number(height) : blob.size;
}

/** A PNG data URL, or null when the icon can't be drawn or stays too large. */
export async function createHistoryPreviewThumbnail(blob: Blob): Promise<string | null> {
  try {
    const image = await loadImageElement(blob, 'Failed to load exported preview image');
    URL.revokeObjectURL(image.src);
    for (const edge of EDGES) {
      const thumbnail = drawThumbnail(image, edge);
      if (thumbnail && thumbnail.length <= MAX_LENGTH) return thumbnail;
    }
  } catch (error) {
    console.warn('[History] Failed to create export preview:', error);
  }
  return null;
}

function drawThumbnail(image: HTMLImageElement, edge: number): string | null {
  const { naturalWidth: width, naturalHeight: height } = image;
  const factor = Math.min(1, edge / width, edge / height);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * factor));
  canvas.height = Math.max(1, Math.round(height * factor));
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/png');
}
