/** Unsaved work that would be lost when the page closes: that of the editor, and of dialogs above it. */
import { useEffect, useRef } from 'react';

export interface UnsavedWork {
  /** Resolves to false when the work wasn't saved, because the user cancelled or because of an error. */
  readonly save: () => Promise<boolean>;
}

const works = new Set<UnsavedWork>();

/** The latest first, so that dialogs precede the editor below them. */
export const getUnsavedWorks = (): readonly UnsavedWork[] => [...works].reverse();

/** While `isUnsaved` is true, neither the application nor the page closes without asking the user. */
export function useUnsavedWork(isUnsaved: boolean, save: UnsavedWork['save']): void {
  const latestSave = useRef(save);
  useEffect(() => {
    latestSave.current = save;
  });
  useEffect(() => {
    if (!isUnsaved) return;
    const work: UnsavedWork = { save: () => latestSave.current() };
    const preventUnload = (event: BeforeUnloadEvent) => event.preventDefault();
    works.add(work);
    window.addEventListener('beforeunload', preventUnload);
    return () => {
      works.delete(work);
      window.removeEventListener('beforeunload', preventUnload);
    };
  }, [isUnsaved]);
}
