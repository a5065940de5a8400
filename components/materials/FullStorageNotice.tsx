import { useEffect, useEffectEvent } from 'react';
import { useMaterialTexts } from '@/i18n';
import { usePageStorageStore } from '@/stores/page-storage';
import { toast } from '@/stores/toast';

const DURATION_MS = 15_000;

/** In the web edition, tells the user once that the browser has no room left for images and history. */
export function FullStorageNotice(): null {
  const { storageFull, storageFullHint } = useMaterialTexts();
  const isFull = usePageStorageStore((state) => state.isFull);
  const notify = useEffectEvent(() => {
    toast({ title: storageFull, description: storageFullHint, variant: 'destructive', duration: DURATION_MS });
  });
  useEffect(() => {
    if (isFull) notify();
  }, [isFull]);
  return null;
}
