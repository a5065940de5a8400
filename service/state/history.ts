// An account's past exports.
import { createUniqueId } from '@/lib/utils/random-token';
import { nextTimestamp } from './clock';

export interface HistoryEntry {
  readonly id: string;
  readonly createdAt: number;
  readonly exportId: string;
  displayName: string;
  readonly sourceImageId: string | null;
  readonly aiGeneratedImageId: string | null;
  /** Preview, presets, sizes and style, returned exactly as they were sent. */
  readonly content: Readonly<Record<string, unknown>>;
}

export class ExportHistory {
  private entries: HistoryEntry[] = [];

  /** Newest first. */
  list(): readonly HistoryEntry[] {
    return this.entries;
  }

  find(id: string): HistoryEntry | undefined {
    return this.entries.find((entry) => entry.id === id);
  }

  /**
   * Adds an export. A known `exportId` changes nothing, because the editor and the sync may both send the same export.
   */
  add(
    entry: Omit<HistoryEntry, 'id' | 'createdAt'> & { readonly id?: string; readonly createdAt?: number },
  ): HistoryEntry {
    const existing = this.entries.find(({ exportId }) => exportId === entry.exportId);
    if (existing) return existing;
    const added = {
      ...entry,
      id: entry.id ?? `exp_${createUniqueId()}`,
      createdAt: entry.createdAt ?? nextTimestamp(),
    };
    this.entries = [added, ...this.entries];
    return added;
  }

  remove(id: string): boolean {
    const count = this.entries.length;
    this.entries = this.entries.filter((entry) => entry.id !== id);
    return this.entries.length < count;
  }

  removeOfImage(imageId: string): void {
    this.entries = this.entries.filter(
      ({ sourceImageId, aiGeneratedImageId }) => sourceImageId !== imageId && aiGeneratedImageId !== imageId,
    );
  }
}
