import { useEffect, useState } from 'react';
import { loadImageBlob } from '@/client/images/desktop-images';
import type { AreaSize } from '@/components/ui';
import { loadPicture, measurePicture } from '@/lib/utils/image/load-picture';

interface SourcePicture {
  readonly isLoading: boolean;
  /** The URL for an image element. Null while there is nothing to show. */
  readonly address: string | null;
  readonly size: AreaSize | null;
}

const LOAD_FAILED = 'Failed to load image';

/** Loads the image that a tool works on. An image that can't be shown may still exist on the service. */
export function useSourcePicture(url: string): SourcePicture {
  const [picture, setPicture] = useState<SourcePicture>({ isLoading: true, address: null, size: null });
  useEffect(() => {
    let isCurrent = true;
    let release = () => {};
    const load = async () => {
      const file = await loadImageBlob(url);
      const size = await measurePicture(file, LOAD_FAILED);
      const { src: address } = await loadPicture(file, LOAD_FAILED);
      release = () => URL.revokeObjectURL(address);
      if (isCurrent) setPicture({ isLoading: false, address, size });
      else release();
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
