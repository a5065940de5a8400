import type { StorageNamespace } from '@/desktop/shared/status';
import { atomically, type Connection } from './database';
import type { History } from './history';
import type { OwnerRecords } from './owner-records';
import type { Projects } from './projects';

/** Updates all records that refer to a material by its id. */
export class MaterialReferences {
  readonly #db: Connection;
  readonly #places: readonly (History | Projects | OwnerRecords)[];

  constructor(db: Connection, ...places: readonly (History | Projects | OwnerRecords)[]) {
    this.#db = db;
    this.#places = places;
  }

  replace(from: string, to: string, namespace: StorageNamespace): void {
    atomically(this.#db, () => {
      for (const place of this.#places) place.replaceMaterial(from, to, namespace);
    });
  }
}
