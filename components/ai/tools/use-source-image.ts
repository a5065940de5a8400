import { useEffect, useState } from 'react';
import { loadImageBlob } from '@/client/images/desktop-images';
import type { AreaSize } from '@/components/ui';
import { getImageSize, loadImageElement } from '@/lib/utils/image/prepare-image';

interface SourceImageState {
  readonly isLoading: boolean;
  /** The URL for an image element. Null while there is nothing to show. */
  readonly objectUrl: string | null;
  readonly size: AreaSize | null;
}

const LOAD_FAILED = 'Failed to load image';

/** Loads the image that a tool works on. An image that can't be shown may still exist on the service. */
export function useSourceImage(url: string): SourceImageState {
  const [image, setImage] = useState<SourceImageState>({ isLoading: true, objectUrl: null, size: null });
  useEffect(() => {
    let isCurrent = true;
    let release = () => {};
    const load = async () => {
      const file = await loadImageBlob(url);
      const size = await getImageSize(file, LOAD_FAILED);
      const { src: objectUrl } = await loadImageElement(file, LOAD_FAILED);
      release = () => URL.revokeObjectURL(objectUrl);
      if (isCurrent) setImage({ isLoading: false, objectUrl, size });
      else release();
    };
    setImage({ isLoading: true, objectUrl: null, size: null });
    load().catch(() => isCurrent && setImage({ isLoading: false, objectUrl: null, size: null }));
    return () => {
      isCurrent = false;
      release();
    };
  }, [url]);
  return image;
}
