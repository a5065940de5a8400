import { createContext } from '@/lib/image-tools/context';
import { decodeImageOrSvg } from '@/lib/image-tools/strip-canvas';

export async function decodeImage(blob: Blob): Promise<ImageData> {
  const bitmap = await decodeImageOrSvg(blob);
  try {
    const { width, height } = bitmap;
    const context = createContext(width, height);
    context.drawImage(bitmap, 0, 0);
    return context.getImageData(0, 0, width, height);
  } finally {
    bitmap.close();
  }
}

export function encodeImage(image: ImageData): Promise<Blob> {
  const context = createContext(image.width, image.height);
  context.putImageData(image, 0, 0);
  return context.canvas.convertToBlob({ type: 'image/png' }).catch((error: unknown) => {
    throw new Error('Failed to encode PNG', { cause: error });
  });
}
