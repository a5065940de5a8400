/**
 * Requests over a connection that may end before they are answered: then they fail, and later ones do at once. `Promise.race`
 * with the connection's end would keep every answer for as long as the connection lives.
 */
export class OpenRequests {
  readonly #rejects = new Set<(reason: Error) => void>();
  #end: Error | null = null;

  wait<Value>(answer: Promise<Value>): Promise<Value> {
    return new Promise((resolve, reject) => {
      answer.then(resolve, reject).finally(() => this.#rejects.delete(reject));
      if (this.#end) reject(this.#end);
      else this.#rejects.add(reject);
    });
  }

  /** The first reason counts. */
  end(reason: Error): void {
    this.#end ??= reason;
    for (const reject of this.#rejects) reject(this.#end);
    this.#rejects.clear();
  }
}
