/** Each URL costs one request to the page. Above this number, clearing the engine's whole cache is faster. */
const MOST_ADDRESSES = 60;
const PAUSE_MS = 1000;

/** Reports deleted images: the first ones immediately, and those that follow within a second together. */
export class DeletedImageNotifier {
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
