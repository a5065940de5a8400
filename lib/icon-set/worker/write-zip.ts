import { type Zippable, zipSync } from 'fflate';
import { ZIP_ENTRIES } from '@/lib/utils/zip-entries';

export type ExportFile = readonly [path: string, content: Blob];

export async function writeZip(files: readonly ExportFile[]): Promise<Blob> {
  const entries: Zippable = {};
  for (const [path, content] of files) {
    // Images hardly get smaller.
    const level = content.type.startsWith('image/') && content.type !== 'image/svg+xml' ? 1 : 6;
    entries[path] = [new Uint8Array(await content.arrayBuffer()), { level }];
  }
  return new Blob([zipSync(entries, ZIP_ENTRIES)], { type: 'application/zip' });
}
