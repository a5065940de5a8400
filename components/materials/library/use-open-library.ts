import { useEffect, useRef, useState } from 'react';
import type { LibraryOwner } from '@/client/materials/library/library-loader';
import { type OpenLibrary, openLibrary } from '@/client/materials/library/open-library';

/** Whoever opens the library again at once finds it as it was. */
const KEEP_MS = 500;

/** The lists' loader, from the opening until the dialog has gone. Each user gets another. */
export function useOpenLibrary(isOpen: boolean, { userId, hasCloudSubscription }: LibraryOwner) {
  const isKept = useIsKept(isOpen);
  const library = useRef<OpenLibrary>(null);
  useEffect(() => {
    if (!isKept) return;
    const opened = openLibrary({ userId, hasCloudSubscription });
    library.current = opened;
    return opened.close;
  }, [isKept, userId, hasCloudSubscription]);
  return library;
}

function useIsKept(isOpen: boolean): boolean {
  const [isKept, setIsKept] = useState(isOpen);
  if (isOpen && !isKept) setIsKept(true);
  useEffect(() => {
    if (isOpen) return;
    const timer = setTimeout(() => setIsKept(false), KEEP_MS);
    return () => clearTimeout(timer);
  }, [isOpen]);
  return isKept;
}
