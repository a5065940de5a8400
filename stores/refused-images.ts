/** Files that were imported as images but aren't any. Imports report them here, and the page tells the user once. */
import { create } from 'zustand';
import type { RefusedImage } from '@/lib/utils/image/image-refusal';

export const useRefusedImagesStore = create<{ readonly refused: readonly RefusedImage[] }>(() => ({ refused: [] }));

export function reportRefusedImages(refused: readonly RefusedImage[]): void {
  if (refused.length > 0) useRefusedImagesStore.setState({ refused });
}
