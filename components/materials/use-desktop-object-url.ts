import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createDesktopImageObjectUrl } from '@/client/images/desktop-images';

interface DesktopObjectUrlOptions {
  readonly url: string;
  /** Longer side of a rendered SVG, in pixels. */
  readonly side: number;
  /** Each new value loads the image again. */
  readonly attempt: unknown;
  /** Nothing is loaded while this is false. */
  readonly isWanted: boolean;
  /** The object URL on screen. It isn't released, even when another image is requested in the meantime. */
  readonly shownUrl: string | null;
  readonly onFailure: (error: unknown) => void;
}

/** Loads an image for the desktop. Each object URL is released once it is neither shown nor about to be shown. */
export function useDesktopObjectUrl({
  url,
  side,
  attempt,
  isWanted,
  shownUrl,
  onFailure,
}: DesktopObjectUrlOptions): string | null {
  const [loaded, setLoaded] = useState<{ readonly url: string; readonly objectUrl: string } | null>(null);
  const owned = useRef(new Set<string>());
  const fail = useEffectEvent(onFailure);
  const objectUrl = loaded?.objectUrl ?? null;

  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    createDesktopImageObjectUrl(url, side).then(
      (created) => {
        if (!created) return;
        if (!isCurrent) return URL.revokeObjectURL(created);
        owned.current.add(created);
        setLoaded({ url, objectUrl: created });
      },
      (error) => {
        if (isCurrent) fail(error);
      },
    );
    return () => {
      isCurrent = false;
      setLoaded(null);
    };
  }, [url, side, attempt, isWanted]);

  useEffect(() => release(owned.current, [shownUrl, objectUrl]), [shownUrl, objectUrl]);
  useEffect(() => {
    const all = owned.current;
    return () => release(all, []);
  }, []);

  return isWanted && loaded?.url === url ? objectUrl : null;
}

function release(owned: Set<string>, kept: readonly (string | null)[]): void {
  for (const objectUrl of owned) {
    if (kept.includes(objectUrl)) continue;
    URL.revokeObjectURL(objectUrl);
    owned.delete(objectUrl);
  }
}
