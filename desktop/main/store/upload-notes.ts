// When an image was on its way to the cloud, until it is known what became of it there. One whose answer was lost may
// have arrived: when its picture is deleted here, the cloud's copy must not bring it back.
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord } from '@/lib/utils/records';
import { now } from '../storage-helpers';
import type { SyncJobs } from './sync-jobs';

/** Without an end it is still under way, or the host was killed. */
type Upload = readonly [start: number, end: number | null];

interface Note {
  readonly uploads: readonly Upload[];
  readonly isDeleted: boolean;
}

const KIND = 'material-upload';
const CLOCKS_DIFFER_MS = 60_000;
/** Nobody waits longer for an answer. */
const LONGEST_UPLOAD_MS = 300_000;

export class UploadNotes {
  readonly #jobs: SyncJobs;

  constructor(jobs: SyncJobs) {
    this.#jobs = jobs;
  }

  /** Gives the time, by which `end` knows it. */
  begin(hash: string, namespace: StorageNamespace): number {
    const { uploads, isDeleted } = this.#read(hash, namespace);
    const start = now();
    this.#write(hash, { uploads: [...uploads, [start, null]], isDeleted }, namespace);
    return start;
  }

  end(hash: string, start: number, isRefused: boolean, namespace: StorageNamespace): void {
    const { uploads, isDeleted } = this.#read(hash, namespace);
    const others = uploads.filter((upload) => upload[0] !== start);
    // Without one, its image has got its cloud id meanwhile.
    if (others.length === uploads.length) return;
    this.#write(hash, { uploads: isRefused ? others : [...others, [start, now()]], isDeleted }, namespace);
  }

  /** The image is here and knows its copy in the cloud. */
  forget(hash: string, namespace: StorageNamespace): void {
    if (!this.#read(hash, namespace).isDeleted) this.#write(hash, { uploads: [], isDeleted: false }, namespace);
  }

  /** Whoever brings a picture in again wants it. */
  setDeleted(hash: string, isDeleted: boolean, namespace: StorageNamespace): void {
    const note = this.#read(hash, namespace);
    if (note.isDeleted !== isDeleted) this.#write(hash, { ...note, isDeleted }, namespace);
  }

  /** True for what an upload has left in the cloud. Equal pictures of other times are others. */
  isOfDeleted(hash: string, createdAt: number, namespace: StorageNamespace): boolean {
    const { uploads, isDeleted } = this.#read(hash, namespace);
    return (
      isDeleted &&
      uploads.some(
        ([start, end]) =>
          createdAt >= start - CLOCKS_DIFFER_MS && createdAt <= (end ?? start + LONGEST_UPLOAD_MS) + CLOCKS_DIFFER_MS,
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
    const known = this.#jobs.find(KIND, hash, namespace);
    if (known) this.#jobs.delete(known.id, undefined, namespace);
  }
}
