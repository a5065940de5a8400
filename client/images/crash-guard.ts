/**
 * In an ordinary browser, an SVG may be drawn in the page's process and crash it. So only one SVG is drawn at a time,
 * and a stored note tells the next page which SVG it was. That SVG is then drawn only when the user asks for it. Photos
 * are queued too: drawn beside an SVG that takes forever, they would also time out.
 */

import { sha256Hex } from '@/lib/utils/hash-text';
import { isSvg, setDrawGuard } from '@/lib/utils/image/draw-in-frame';
import { readImageRefusal } from '@/lib/utils/image/image-refusal';

const PREFIX = 'glimbra:drawing:';

const crashing = new Set<string>();

const createNoteKey = async (file: Blob): Promise<string> => PREFIX + (await sha256Hex(await file.arrayBuffer()));

/** Whether drawing the file has crashed a page, or would have. */
export const hasCrashedPage = async (file: Blob): Promise<boolean> =>
  crashing.size > 0 && crashing.has(await createNoteKey(file));

/** Call this in pages without a host, before they show any image. */
export function enableCrashGuard(): void {
  tryStorage(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) crashing.add(key);
  });
  let last: Promise<unknown> = Promise.resolve();
  setDrawGuard((file, draw) => {
    const drawn = last.then(async () => {
      if (!isSvg(file)) return draw();
      const note = await createNoteKey(file);
      tryStorage(() => localStorage.setItem(note, ''));
      const result = await draw().catch((error: unknown) => {
        if (readImageRefusal(error)?.reason !== 'endless') removeNote(note);
        else crashing.add(note);
        throw error;
      });
      removeNote(note);
      return result;
    });
    last = drawn.catch(() => {});
    return drawn;
  });
}

function removeNote(note: string): void {
  crashing.delete(note);
  tryStorage(() => localStorage.removeItem(note));
}

/** Ignores failures because private windows have no storage, and elsewhere it may be full. */
function tryStorage(action: () => void): void {
  try {
    action();
  } catch (error) {
    console.warn('[Images] Failed to access the notes about crashes:', error);
  }
}
