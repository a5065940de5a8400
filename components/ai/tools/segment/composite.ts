import { loadImageBlob } from '@/client/images/desktop-images';
import { loadImageElement } from '@/lib/utils/image/prepare-image';
import { listVisibleLayers } from './layer-stack';
import type { SegmentLayerRecord, SegmentLayers } from './segment-service';

type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Draws layers on top of each other, and caches their images. */
export class LayerImages {
  readonly #images = new Map<string, Promise<HTMLImageElement>>();

  /** Loads all visible layers, from the bottom up. Rejects when one of them can't be loaded. */
  load(layers: SegmentLayers): Promise<readonly HTMLImageElement[]> {
    return Promise.all(listVisibleLayers(layers).map((layer) => this.#loadOne(layer)));
  }

  async writePng(layers: SegmentLayers): Promise<Blob> {
    const images = await this.load(layers);
    const context = new OffscreenCanvas(1, 1).getContext('2d');
    if (!context) throw new Error('Failed to create blob');
    drawImages(context, images);
    return context.canvas.convertToBlob().catch(() => {
      throw new Error('Failed to create blob');
    });
  }

  #loadOne({ id, imageUrl }: SegmentLayerRecord): Promise<HTMLImageElement> {
    const cached = this.#images.get(id);
    if (cached) return cached;
    const loading = loadLayer(imageUrl);
    this.#images.set(id, loading);
    loading.catch(() => this.#images.delete(id)); // the next attempt may succeed
    return loading;
  }
}

/** Without images, only clears the canvas. */
export function drawImages(context: Surface, images: readonly HTMLImageElement[]): void {
  const { canvas } = context;
  const [first] = images;
  if (first) [canvas.width, canvas.height] = [first.naturalWidth, first.naturalHeight];
  context.clearRect(0, 0, canvas.width, canvas.height);
  for (const image of images) context.drawImage(image, 0, 0);
}

async function loadLayer(imageUrl: string): Promise<HTMLImageElement> {
  const image = await loadImageElement(await loadImageBlob(imageUrl), 'Failed to load layer image');
  URL.revokeObjectURL(image.src);
  return image;
}
