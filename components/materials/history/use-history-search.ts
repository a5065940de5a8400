import { useEffect, useMemo, useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { splitWords } from '@/lib/materials/library-texts';

const TYPING_PAUSE_MS = 300;

export type HistorySearch = ReturnType<typeof useHistorySearch>;

/** Debounces the search while the user is typing. */
export function useHistorySearch(onApplied: () => void) {
  const [text, type] = useState('');
  const [applied, setApplied] = useState('');
  const apply = useStableCallback(() => {
    if (text === applied) return;
    setApplied(text);
    onApplied();
  });
  useEffect(() => {
    if (text === applied) return;
    const timer = setTimeout(apply, TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text, applied, apply]);
  const words = useMemo(() => splitWords(applied), [applied]);
  return { text, type, apply, words };
}
