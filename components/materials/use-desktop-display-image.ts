import { useEffect, useState } from 'react';
import { createDesktopImageObjectUrl } from '@/client/images/desktop-images';

/** Returns `url`, or an object URL if the desktop has to load the image. `side` is the longer side of an SVG. */
export function useDesktopDisplayImage<Url extends string | null>(url: Url, side?: number): Url | string {
  const [loaded, setLoaded] = useState<{ readonly url: string; readonly objectUrl: string } | null>(null);

  useEffect(() => {
    if (!url) return;
    let isCurrent = true;
    let objectUrl: string | null = null;
    const load = async () => {
      const created = await createDesktopImageObjectUrl(url, side);
      if (!created) return;
      if (!isCurrent) return URL.revokeObjectURL(created);
      objectUrl = created;
      setLoaded({ url, objectUrl: created });
    };
    load().catch((error) => console.warn('[Desktop] Failed to prepare display image:', error));
    return () => {
      isCurrent = false;
      setLoaded(null);
      if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
  }, [url, side]);

  return loaded?.url === url ? loaded.objectUrl : url;
}
