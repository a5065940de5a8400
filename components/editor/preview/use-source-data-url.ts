import { useCallback, useEffect, useRef } from 'react';
import { loadRenderSource } from '@/lib/generator/load-image';

/** Returns a loader for the source of renders. Calls share one load, and the next call after a failure tries again. */
export function useSourceDataUrl(address: string | null): () => Promise<string> {
  const loading = useRef<Promise<string>>(undefined);
  useEffect(() => {
    return () => {
      loading.current = undefined;
    };
  }, [address]);

  return useCallback(() => {
    if (loading.current) return loading.current;
    const load = address === null ? Promise.reject(new Error('No image')) : loadRenderSource(address);
    loading.current = load;
    load.catch(() => {
      if (loading.current === load) loading.current = undefined;
    });
    return load;
  }, [address]);
}
