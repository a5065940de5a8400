/** Each is a request of the page. With more it is faster to have the engine forget all that it has loaded. */
const MOST_ADDRESSES = 60;
const PAUSE_MS = 1000;

/** Tells of deleted images: of the first ones at once, of those that follow shortly after together. */
export class GoneImages {
  readonly #tell: (addresses: readonly string[] | null) => void;
  #waiting: string[] = [];
  #isPausing = false;

  constructor(tell: (addresses: readonly string[] | null) => void) {
    this.#tell = tell;
  }

  add(addresses: readonly string[]): void {
    this.#waiting.push(...addresses);
    if (!this.#isPausing) this.#tellAll();
  }

  #tellAll(): void {
    this.#isPausing = this.#waiting.length > 0;
    if (!this.#isPausing) return;
    const addresses = this.#waiting;
    this.#waiting = [];
    this.#tell(addresses.length > MOST_ADDRESSES ? null : addresses);
    setTimeout(() => this.#tellAll(), PAUSE_MS).unref();
  }
}
