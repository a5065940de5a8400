// Finished icons by image, size and style.
import { BoundedCache, type CacheStats } from '@/lib/utils/image/bounded-cache';
import type { IconFormat, ProcessingOptions } from './processing-options';
import { hashImage, hashOptions } from './render-keys';

/** Source, target size in pixels, scale (0 for previews), format, style. */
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
    // The key knows only both ends of the source: a picture changed in its middle has the same.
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

/** The page's one render cache, made when first used. */
export function getIconRenderCache(): IconRenderCache {
  cache ??= new IconRenderCache();
  return cache;
}
