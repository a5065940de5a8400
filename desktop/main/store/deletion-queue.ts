import type { StorageNamespace } from '@/desktop/shared/status';

interface Deletion {
  readonly id: string;
  readonly namespace: StorageNamespace;
  readonly resolve: (isDeleted: boolean) => void;
  readonly reject: (error: unknown) => void;
}

/** What else the host has to do comes in between. */
const MOST_AT_ONCE = 300;

/** Deletes together what pages ask for one by one: every step waits for the disk, however much is in it. */
export class DeletionQueue {
  readonly #deleteAll: (ids: readonly string[], namespace: StorageNamespace) => ReadonlySet<string>;
  #waiting: Deletion[] = [];

  /** The step gives the ids of those that were there. */
  constructor(deleteAll: (ids: readonly string[], namespace: StorageNamespace) => ReadonlySet<string>) {
    this.#deleteAll = deleteAll;
  }

  delete(id: string, namespace: StorageNamespace): Promise<boolean> {
    return new Promise((resolve, reject) => {
      const count = this.#waiting.push({ id, namespace, resolve, reject });
      if (count === 1) setImmediate(() => this.#work());
    });
  }

  #work(): void {
    const owner = this.#waiting[0]?.namespace;
    const step = this.#waiting.filter(({ namespace }) => namespace === owner).slice(0, MOST_AT_ONCE);
    const taken = new Set(step);
    this.#waiting = this.#waiting.filter((deletion) => !taken.has(deletion));
    if (this.#waiting.length > 0) setImmediate(() => this.#work());
    if (owner === undefined) return;
    try {
      const ids = step.map(({ id }) => id);
      const deleted = this.#deleteAll(ids, owner);
      for (const { id, resolve } of step) resolve(deleted.has(id));
    } catch (error) {
      for (const { reject } of step) reject(error);
    }
  }
}
