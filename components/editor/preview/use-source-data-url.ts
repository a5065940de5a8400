import { useCallback, useEffect, useRef } from 'react';
import { loadRenderSource } from '@/lib/generator/load-image';

/** Returns a loader for the source of renders. Calls share one load, and the next call after a failure tries again. */
export function useSourceDataUrl(url: string | null): () => Promise<string> {
  const loading = useRef<Promise<string>>(undefined);
  useEffect(() => {
    return () => {
      loading.current = undefined;
    };
  }, [url]);

  return useCallback(() => {
    if (loading.current) return loading.current;
    const load = url === null ? Promise.reject(new Error('No image')) : loadRenderSource(url);
    loading.current = load;
    load.catch(() => {
      if (loading.current === load) loading.current = undefined;
    });
    return load;
  }, [url]);
}
