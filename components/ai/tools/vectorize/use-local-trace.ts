import { useEffect, useState } from 'react';
import { generateIconPNG } from '@/lib/generator/compositor';
import { loadRenderSource } from '@/lib/generator/load-image';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { vectorizeImageBlob } from '@/lib/image-tools/vectorize';
import { type TraceSettings, toVectorizeOptions } from './trace-settings';

const DELAY_MS = 300;
const SIZE = 1024;

export interface LocalTrace {
  readonly svg: string | null;
  readonly isTracing: boolean;
  readonly hasFailed: boolean;
}

/** The styled icon as SVG, drawn on this device anew after each change. */
export function useLocalTrace(
  sourceImageUrl: string,
  processingOptions: ProcessingOptions,
  settings: TraceSettings,
): LocalTrace {
  const [trace, setTrace] = useState<LocalTrace>({ svg: null, isTracing: false, hasFailed: false });

  useEffect(() => {
    const change = new AbortController();
    const { signal } = change;
    const run = async () => {
      setTrace(({ svg }) => ({ svg, isTracing: true, hasFailed: false }));
      try {
        const source = await loadRenderSource(sourceImageUrl);
        signal.throwIfAborted();
        const icon = await generateIconPNG(source, SIZE, processingOptions, 1, 'png', false);
        const { svg } = await vectorizeImageBlob(icon, toVectorizeOptions(settings), signal);
        if (!signal.aborted) setTrace({ svg, isTracing: false, hasFailed: false });
      } catch (error) {
        if (signal.aborted) return; // the next one is on its way
        console.error('Vectorization failed:', error);
        setTrace({ svg: null, isTracing: false, hasFailed: true });
      }
    };
    const timer = setTimeout(run, DELAY_MS);
    return () => {
      clearTimeout(timer);
      change.abort();
    };
  }, [sourceImageUrl, processingOptions, settings]);

  return trace;
}
