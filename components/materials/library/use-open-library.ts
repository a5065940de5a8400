import { useEffect, useRef, useState } from 'react';
import type { LibraryOwner } from '@/client/materials/library/library-loader';
import { type OpenLibrary, openLibrary } from '@/client/materials/library/open-library';

/** A library that is reopened within this time is shown unchanged. */
const KEEP_MS = 500;

/** Returns the loader of the library's lists, from opening until shortly after closing. Each user gets a new one. */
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
