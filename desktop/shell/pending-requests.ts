/**
 * Pending requests over a connection. When the connection ends, they are rejected, and so are all later ones.
 * `Promise.race` with the end of the connection would keep every response in memory until then.
 */
export class PendingRequests {
  readonly #rejects = new Set<(reason: Error) => void>();
  #end: Error | null = null;

  wait<Value>(response: Promise<Value>): Promise<Value> {
    return new Promise((resolve, reject) => {
      response.then(resolve, reject).finally(() => this.#rejects.delete(reject));
      if (this.#end) reject(this.#end);
      else this.#rejects.add(reject);
    });
  }

  /** Later calls don't change the reason. */
  end(reason: Error): void {
    this.#end ??= reason;
    for (const reject of this.#rejects) reject(this.#end);
    this.#rejects.clear();
  }
}
