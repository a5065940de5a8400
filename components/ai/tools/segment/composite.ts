import { loadImageBlob } from '@/client/images/desktop-images';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { listVisibleLayers } from './layer-stack';
import type { SegmentLayerRecord, SegmentLayers } from './segment-service';

type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Draws layers on top of each other, and caches their pictures. */
export class LayerPictures {
  readonly #pictures = new Map<string, Promise<HTMLImageElement>>();

  /** Loads all visible layers, from the bottom up. Rejects when one of them can't be loaded. */
  load(layers: SegmentLayers): Promise<readonly HTMLImageElement[]> {
    return Promise.all(listVisibleLayers(layers).map((layer) => this.#loadOne(layer)));
  }

  async writePng(layers: SegmentLayers): Promise<Blob> {
    const pictures = await this.load(layers);
    const context = new OffscreenCanvas(1, 1).getContext('2d');
    if (!context) throw new Error('Failed to create blob');
    drawPictures(context, pictures);
    return context.canvas.convertToBlob().catch(() => {
      throw new Error('Failed to create blob');
    });
  }

  #loadOne({ id, imageUrl }: SegmentLayerRecord): Promise<HTMLImageElement> {
    const known = this.#pictures.get(id);
    if (known) return known;
    const loading = loadLayer(imageUrl);
    this.#pictures.set(id, loading);
    loading.catch(() => this.#pictures.delete(id)); // the next attempt may succeed
    return loading;
  }
}

/** Without pictures, only clears the canvas. */
export function drawPictures(context: Surface, pictures: readonly HTMLImageElement[]): void {
  const { canvas } = context;
  const [first] = pictures;
  if (first) [canvas.width, canvas.height] = [first.naturalWidth, first.naturalHeight];
  context.clearRect(0, 0, canvas.width, canvas.height);
  for (const picture of pictures) context.drawImage(picture, 0, 0);
}

async function loadLayer(imageUrl: string): Promise<HTMLImageElement> {
  const picture = await loadPicture(await loadImageBlob(imageUrl), 'Failed to load layer image');
  URL.revokeObjectURL(picture.src);
  return picture;
}
