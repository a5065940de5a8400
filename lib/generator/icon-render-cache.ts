// Caches rendered icons by image, size and style.
import { BoundedCache, type CacheStats } from '@/lib/utils/image/bounded-cache';
import type { IconFormat, ProcessingOptions } from './processing-options';
import { hashImage, hashOptions } from './render-keys';

/** The size is in pixels; the scale is 0 for previews. */
export type RenderRequest = readonly [
  source: string,
  size: number,
  scale: number,
  format: IconFormat,
  options: ProcessingOptions,
];

interface CachedRender {
  readonly blob: Blob;
  readonly source: string;
}

export class IconRenderCache {
  private readonly renders = new BoundedCache<CachedRender>({ maxEntries: 50, maxBytes: 33_554_432, ttlMs: 300_000 });

  async key(...[source, size, scale, format, options]: RenderRequest): Promise<string> {
    return [await hashImage(source), size, scale, format, hashOptions(options)].join(':');
  }

  async get(...request: RenderRequest): Promise<{ blob: Blob } | undefined> {
    const render = this.renders.get(await this.key(...request));
    // The key only contains both ends of the source, so images that differ in the middle share it.
    return render?.source === request[0] ? { blob: render.blob } : undefined;
  }

  async set(...[source, size, scale, format, options, blob]: readonly [...RenderRequest, blob: Blob]): Promise<void> {
    this.renders.set(await this.key(source, size, scale, format, options), { blob, source }, blob.size);
  }

  async has(...request: RenderRequest): Promise<boolean> {
    return (await this.get(...request)) !== undefined;
  }

  async invalidateForImage(source: string): Promise<void> {
    const prefix = `${await hashImage(source)}:`;
    this.renders.deleteMatching((key) => key.startsWith(prefix));
  }

  clear(): void {
    this.renders.clear();
  }

  getStats(): CacheStats & { readonly maxSize: number } {
    const stats = this.renders.getStats();
    return { ...stats, maxSize: stats.maxEntries };
  }
}

let cache: IconRenderCache | undefined;

/** The page's only render cache, created on first use. */
export function getIconRenderCache(): IconRenderCache {
  cache ??= new IconRenderCache();
  return cache;
}
