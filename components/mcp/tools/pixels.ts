import { createContext } from '@/lib/image-tools/context';

export async function decodeImage(blob: Blob): Promise<ImageData> {
  const bitmap = await createImageBitmap(blob);
  try {
    const context = createContext(bitmap.width, bitmap.height);
    context.drawImage(bitmap, 0, 0);
    return context.getImageData(0, 0, bitmap.width, bitmap.height);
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
