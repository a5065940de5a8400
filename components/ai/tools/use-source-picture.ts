import { useEffect, useState } from 'react';
import { resolveDesktopDisplayImage } from '@/client/images/desktop-images';
import type { AreaSize } from '@/components/ui';
import { loadPicture } from '@/lib/utils/image/load-picture';

interface SourcePicture {
  readonly isLoading: boolean;
  /** For an image element; null while there is nothing to show. */
  readonly address: string | null;
  readonly size: AreaSize | null;
}

/** The image that is taken apart. One that can't be shown may still be known to the service. */
export function useSourcePicture(url: string): SourcePicture {
  const [picture, setPicture] = useState<SourcePicture>({ isLoading: true, address: null, size: null });
  useEffect(() => {
    let isCurrent = true;
    let release = () => {};
    const load = async () => {
      const { url: address, objectUrl } = await resolveDesktopDisplayImage(url);
      release = () => objectUrl && URL.revokeObjectURL(objectUrl);
      if (!isCurrent) return release();
      const { naturalWidth: width, naturalHeight: height } = await loadPicture(address, 'Failed to load image');
      if (isCurrent) setPicture({ isLoading: false, address, size: { width, height } });
    };
    setPicture({ isLoading: true, address: null, size: null });
    load().catch(() => isCurrent && setPicture({ isLoading: false, address: null, size: null }));
    return () => {
      isCurrent = false;
      release();
    };
  }, [url]);
  return picture;
}
