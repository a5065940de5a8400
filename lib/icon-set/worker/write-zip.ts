import { type Zippable, zipSync } from 'fflate';
import { ZIP_ENTRIES } from '@/lib/utils/zip-entries';

/** Marks names as written on Unix. Some programs otherwise read them as DOS names, and garble non-English ones. */
const FROM_UNIX = { os: 3, attrs: 0o100644 << 16 };

export type ExportFile = readonly [path: string, content: Blob];

export async function writeZip(files: readonly ExportFile[]): Promise<Blob> {
  const entries: Zippable = {};
  for (const [path, content] of files) {
    // Compressing images hardly makes them smaller.
    const level = content.type.startsWith('image/') && content.type !== 'image/svg+xml' ? 1 : 6;
    entries[path] = [new Uint8Array(await content.arrayBuffer()), { level, ...FROM_UNIX }];
  }
  return new Blob([zipSync(entries, ZIP_ENTRIES)], { type: 'application/zip' });
}
