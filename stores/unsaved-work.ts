/** Work that would be lost with the page: the editor's, and that of dialogs above it. */
import { useEffect, useRef } from 'react';

export interface UnsavedWork {
  /** False: it isn't saved, as the user has thought better of it or something went wrong. */
  readonly save: () => Promise<boolean>;
}

const works = new Set<UnsavedWork>();

/** What lies on top comes first. */
export const getUnsavedWorks = (): readonly UnsavedWork[] => [...works].reverse();

/** While something is unsaved, neither the application nor the page goes away without a question. */
export function useUnsavedWork(isUnsaved: boolean, save: UnsavedWork['save']): void {
  const latestSave = useRef(save);
  useEffect(() => {
    latestSave.current = save;
  });
  useEffect(() => {
    if (!isUnsaved) return;
    const work: UnsavedWork = { save: () => latestSave.current() };
    const object = (event: BeforeUnloadEvent) => event.preventDefault();
    works.add(work);
    window.addEventListener('beforeunload', object);
    return () => {
      works.delete(work);
      window.removeEventListener('beforeunload', object);
    };
  }, [isUnsaved]);
}
