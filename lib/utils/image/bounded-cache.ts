// The in-memory cache for rendered images, masks, crops and thumbnails, for pages and the host alike.

export interface CacheLimits {
  readonly maxEntries: number;
  readonly maxBytes: number;
  readonly ttlMs: number;
}

export interface CacheStats extends CacheLimits {
  readonly size: number;
  readonly bytes: number;
}

interface Entry<Value> {
  readonly value: Value;
  readonly bytes: number;
  readonly expiresAt: number;
}

/**
 * Limits the number of its entries, their total bytes, and their lifetime, which starts when a value is stored. The
 * least recently used entry is evicted first.
 */
export class BoundedCache<Value> {
  private readonly limits: CacheLimits;
  /** Least recently used first. */
  private readonly entries = new Map<string, Entry<Value>>();
  private bytes = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(limits: CacheLimits) {
    this.limits = limits;
  }

  get(key: string): Value | undefined {
    const entry = this.entries.get(key);
    if (!entry) return undefined;
    if (entry.expiresAt <= Date.now()) {
      this.delete(key);
      return undefined;
    }
    this.entries.delete(key);
    this.entries.set(key, entry);
    return entry.value;
  }

  set(key: string, value: Value, bytes: number): void {
    this.delete(key);
    const { maxEntries, maxBytes, ttlMs } = this.limits;
    if (!Number.isFinite(bytes) || bytes < 0 || bytes > maxBytes) return;
    for (const oldest of this.entries.keys()) {
      if (this.entries.size < maxEntries && this.bytes + bytes <= maxBytes) break;
      this.delete(oldest);
    }
    this.entries.set(key, { value, bytes, expiresAt: Date.now() + ttlMs });
    this.bytes += bytes;
    this.scheduleExpiry();
  }

  delete(key: string): void {
    const entry = this.entries.get(key);
    if (!entry) return;
    this.entries.delete(key);
    this.bytes -= entry.bytes;
    if (this.entries.size === 0) this.cancelExpiry();
  }

  deleteMatching(predicate: (key: string) => boolean): void {
    for (const key of this.entries.keys()) {
      if (predicate(key)) this.delete(key);
    }
  }

  clear(): void {
    this.cancelExpiry();
    this.entries.clear();
    this.bytes = 0;
  }

  getStats(): CacheStats {
    return { size: this.entries.size, bytes: this.bytes, ...this.limits };
  }

  private scheduleExpiry(): void {
    if (this.timer !== undefined || this.entries.size === 0) return;
    const earliest = Math.min(...Array.from(this.entries.values(), (entry) => entry.expiresAt));
    this.timer = setTimeout(() => this.sweep(), Math.max(0, earliest - Date.now()));
    unrefTimer(this.timer);
  }

  private sweep(): void {
    this.timer = undefined;
    const now = Date.now();
    for (const [key, entry] of this.entries) {
      if (entry.expiresAt <= now) this.delete(key);
    }
    this.scheduleExpiry();
  }

  private cancelExpiry(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}

/** On the host, a pending timer would keep the process alive. On pages, timers are plain numbers. */
function unrefTimer(timer: unknown): void {
  if (timer && typeof timer === 'object' && 'unref' in timer && typeof timer.unref === 'function') timer.unref();
}
