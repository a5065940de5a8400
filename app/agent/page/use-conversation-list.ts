import { useCallback, useEffect, useRef, useState } from 'react';
import { loadConversationList } from './conversation-list';

export function useConversationList(userId: string | null) {
  const [hasFailed, setHasFailed] = useState(false);
  const newest = useRef<AbortController>(null);

  const load = useCallback(async () => {
    newest.current?.abort();
    if (!userId) return;
    const controller = new AbortController();
    newest.current = controller;
    setHasFailed(false);
    const isLoaded = await loadConversationList(userId, controller.signal);
    if (!controller.signal.aborted) setHasFailed(!isLoaded);
  }, [userId]);

  useEffect(() => {
    void load();
    return () => newest.current?.abort();
  }, [load]);
  return { hasFailed, load };
}
