import { useEffect, useRef } from 'react';
import { useMaterialsStore } from '@/stores/materials';

/**
 * Selects the images that were already chosen when the library opened: each once, when it appears in the list, so that
 * the user can deselect it. The returned function lists the URLs of those that never appeared.
 */
export function useReferences(isOpen: boolean, chosenUrls: readonly string[]): () => readonly string[] {
  const pending = useRef<ReadonlySet<string>>(new Set());
  // Compared by content because callers may pass a new array on every render.
  const urls = JSON.stringify(chosenUrls);

  useEffect(() => {
    if (!isOpen) return;
    pending.current = new Set<string>(JSON.parse(urls));
    const select = () => {
      if (pending.current.size === 0) return;
      const { allMaterials, selectedIds, selectItems } = useMaterialsStore.getState();
      const ids = new Map(
        allMaterials.flatMap(({ id, imageUrl, remoteUrl = null }) => [
          [remoteUrl, id],
          [imageUrl, id],
        ]),
      );
      const found = [...pending.current].filter((url) => ids.has(url));
      if (found.length === 0) return;
      pending.current = new Set([...pending.current].filter((url) => !ids.has(url)));
      selectItems([...selectedIds, ...found.map((url) => ids.get(url) ?? '')]);
    };
    select();
    return useMaterialsStore.subscribe((state, before) => {
      if (state.allMaterials !== before.allMaterials) select();
    });
  }, [isOpen, urls]);

  return () => [...pending.current];
}
