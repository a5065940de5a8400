// Notes when an image was uploaded, until its cloud id is known. If the response to an upload was lost, the cloud may
// still have the image: once it is deleted here, a sync must not bring it back.
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord } from '@/lib/utils/records';
import { now } from '../storage-helpers';
import type { SyncJobs } from './sync-jobs';

/** `end` is null while the upload is running, and stays null if the host was killed during it. */
type Upload = readonly [start: number, end: number | null];

interface Note {
  readonly uploads: readonly Upload[];
  readonly isDeleted: boolean;
}

const KIND = 'material-upload';
const MAX_CLOCK_SKEW_MS = 60_000;
/** The assumed duration of an upload whose end is unknown. */
const MAX_UPLOAD_MS = 300_000;

export class UploadNotes {
  readonly #jobs: SyncJobs;

  constructor(jobs: SyncJobs) {
    this.#jobs = jobs;
  }

  /** Returns the start time, which identifies the upload for `end`. */
  begin(hash: string, namespace: StorageNamespace): number {
    const { uploads, isDeleted } = this.#read(hash, namespace);
    const start = now();
    this.#write(hash, { uploads: [...uploads, [start, null]], isDeleted }, namespace);
    return start;
  }

  end(hash: string, start: number, isRefused: boolean, namespace: StorageNamespace): void {
    const { uploads, isDeleted } = this.#read(hash, namespace);
    const others = uploads.filter((upload) => upload[0] !== start);
    // The note is gone if the image has received its cloud id in the meantime.
    if (others.length === uploads.length) return;
    this.#write(hash, { uploads: isRefused ? others : [...others, [start, now()]], isDeleted }, namespace);
  }

  /** Called when the image has been linked to its cloud copy. */
  forget(hash: string, namespace: StorageNamespace): void {
    if (!this.#read(hash, namespace).isDeleted) this.#write(hash, { uploads: [], isDeleted: false }, namespace);
  }

  /** Importing an image again revokes its deletion. */
  setDeleted(hash: string, isDeleted: boolean, namespace: StorageNamespace): void {
    const note = this.#read(hash, namespace);
    if (note.isDeleted !== isDeleted) this.#write(hash, { ...note, isDeleted }, namespace);
  }

  /** Returns true for a cloud image from the upload of a deleted one. Identical images of other times don't count. */
  isFromDeletedImage(hash: string, createdAt: number, namespace: StorageNamespace): boolean {
    const { uploads, isDeleted } = this.#read(hash, namespace);
    return (
      isDeleted &&
      uploads.some(
        ([start, end]) =>
          createdAt >= start - MAX_CLOCK_SKEW_MS && createdAt <= (end ?? start + MAX_UPLOAD_MS) + MAX_CLOCK_SKEW_MS,
      )
    );
  }

  #read(hash: string, namespace: StorageNamespace): Note {
    const payload = this.#jobs.find(KIND, hash, namespace)?.payload;
    if (!isRecord(payload) || !Array.isArray(payload.uploads)) return { uploads: [], isDeleted: false };
    return { uploads: payload.uploads, isDeleted: payload.isDeleted === true };
  }

  #write(hash: string, { uploads, isDeleted }: Note, namespace: StorageNamespace): void {
    if (uploads.length > 0) {
      const payload = { uploads: uploads.map((upload) => [...upload]), isDeleted };
      this.#jobs.record({ kind: KIND, remoteId: hash, status: 'completed', payload }, namespace);
      return;
    }
    const existing = this.#jobs.find(KIND, hash, namespace);
    if (existing) this.#jobs.delete(existing.id, undefined, namespace);
  }
}
