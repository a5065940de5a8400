import { useEffect, useState } from 'react';
import { generateIconPNG } from '@/lib/generator/compositor';
import { loadRenderSource } from '@/lib/generator/load-image';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { vectorizeImageBlob } from '@/lib/image-tools/vectorize';
import { type TraceSettings, toVectorizeOptions } from './trace-settings';

const DELAY_MS = 300;

export interface LocalTrace {
  readonly svg: string | null;
  readonly isTracing: boolean;
  readonly hasFailed: boolean;
}

/** Traces the styled icon on this device, again after each change. */
export function useLocalTrace(
  sourceImageUrl: string,
  processingOptions: ProcessingOptions,
  settings: TraceSettings,
): LocalTrace {
  const [trace, setTrace] = useState<LocalTrace>({ svg: null, isTracing: false, hasFailed: false });

  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    const run = async () => {
      setTrace(({ svg }) => ({ svg, isTracing: true, hasFailed: false }));
      try {
        const source = await loadRenderSource(sourceImageUrl);
        signal.throwIfAborted();
        const svg = await traceIcon(async (size) => {
          const icon = await generateIconPNG(source, size, processingOptions, 1, 'png', false);
          return (await vectorizeImageBlob(icon, toVectorizeOptions(settings), signal)).svg;
        });
        if (!signal.aborted) setTrace({ svg, isTracing: false, hasFailed: false });
      } catch (error) {
        if (signal.aborted) return; // a newer change has replaced this one
        console.error('Vectorization failed:', error);
        setTrace({ svg: null, isTracing: false, hasFailed: true });
      }
    };
    const timer = setTimeout(run, DELAY_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [sourceImageUrl, processingOptions, settings]);

  return trace;
}

const SIZE = 512;
/** With fewer pixels, letters and small circles get dents. */
const LOGO_SIZE = 1024;
/** Logos have dozens of shapes. Photos have hundreds or thousands, and more pixels make them slow, but no better. */
const MAX_LOGO_SHAPES = 200;

async function traceIcon(traceAt: (size: number) => Promise<string>): Promise<string> {
  const svg = await traceAt(SIZE);
  const shapes = svg.split('<path').length - 1;
  return shapes > MAX_LOGO_SHAPES ? svg : traceAt(LOGO_SIZE);
}
