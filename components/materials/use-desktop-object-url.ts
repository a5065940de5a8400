import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createDesktopImageObjectUrl } from '@/client/images/desktop-images';

interface DesktopObjectUrlOptions {
  readonly url: string;
  /** Pixels of a drawing's longer side. */
  readonly side: number;
  /** Nothing is loaded while this is false. */
  readonly isWanted: boolean;
  /** What the user sees. It is kept, whatever is asked for meanwhile. */
  readonly shownUrl: string | null;
  readonly onFailure: (error: unknown) => void;
}

/** Loads an image for the desktop, and releases each object URL as soon as it is neither shown nor about to be. */
export function useDesktopObjectUrl({
  url,
  side,
  isWanted,
  shownUrl,
  onFailure,
}: DesktopObjectUrlOptions): string | null {
  const [made, setMade] = useState<{ readonly url: string; readonly objectUrl: string } | null>(null);
  const owned = useRef(new Set<string>());
  const fail = useEffectEvent(onFailure);
  const objectUrl = made?.objectUrl ?? null;

  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    createDesktopImageObjectUrl(url, side).then(
      (created) => {
        if (!created) return;
        if (!isCurrent) return URL.revokeObjectURL(created);
        owned.current.add(created);
        setMade({ url, objectUrl: created });
      },
      (error) => {
        if (isCurrent) fail(error);
      },
    );
    return () => {
      isCurrent = false;
      setMade(null);
    };
  }, [url, side, isWanted]);

  useEffect(() => release(owned.current, [shownUrl, objectUrl]), [shownUrl, objectUrl]);
  useEffect(() => {
    const all = owned.current;
    return () => release(all, []);
  }, []);

  return isWanted && made?.url === url ? objectUrl : null;
}

function release(owned: Set<string>, kept: readonly (string | null)[]): void {
  for (const objectUrl of owned) {
    if (kept.includes(objectUrl)) continue;
    URL.revokeObjectURL(objectUrl);
    owned.delete(objectUrl);
  }
}
