import type { IconSetReferenceImage } from '@/client/iconset/generation-plan';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { decodeImage } from '@/lib/utils/image/decode-image';

const TYPES = ['image/png', 'image/jpeg', 'image/webp'];
const MAX_FILE_BYTES = 20_971_520;
const MAX_SIDE = 1024;
const MAX_TEXT_LENGTH = 1_400_000;

export const REFERENCE_TYPES = TYPES.join(',');

/** Makes a small JPEG on a white background for the service. Resolves to null when the image can't be used. */
export async function prepareReferenceImage(file: File): Promise<IconSetReferenceImage | null> {
  if (!TYPES.includes(file.type) || file.size > MAX_FILE_BYTES) return null;
  const image = await decodeImage(file);
  try {
    const scale = Math.min(1, MAX_SIDE / Math.max(image.width, image.height));
    const width = Math.max(1, Math.round(image.width * scale));
    const height = Math.max(1, Math.round(image.height * scale));
    const context = new OffscreenCanvas(width, height).getContext('2d');
    if (!context) return null;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(image, 0, 0, width, height);
    const jpeg = await context.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.88 });
    const [, data = ''] = (await readAsDataUrl(jpeg)).split(',');
    return data.length > MAX_TEXT_LENGTH ? null : { data, mimeType: 'image/jpeg' };
  } finally {
    image.close();
  }
}
