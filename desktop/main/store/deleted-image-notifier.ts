/** Each URL costs one request to the page. Above this number, clearing the engine's whole cache is faster. */
const MAX_URLS = 60;
const PAUSE_MS = 1000;

/** Reports deleted images: the first ones immediately, and those that follow within a second together. */
export class DeletedImageNotifier {
  readonly #notify: (urls: readonly string[] | null) => void;
  #pending: string[] = [];
  #isPausing = false;

  constructor(notify: (urls: readonly string[] | null) => void) {
    this.#notify = notify;
  }

  add(urls: readonly string[]): void {
    this.#pending.push(...urls);
    if (!this.#isPausing) this.#notifyAll();
  }

  #notifyAll(): void {
    this.#isPausing = this.#pending.length > 0;
    if (!this.#isPausing) return;
    const urls = this.#pending;
    this.#pending = [];
    this.#notify(urls.length > MAX_URLS ? null : urls);
    setTimeout(() => this.#notifyAll(), PAUSE_MS).unref();
  }
}
