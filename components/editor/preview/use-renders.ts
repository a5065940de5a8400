import { useEffect, useState } from 'react';
import type { PlatformPreset } from '@/lib/generator/presets';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { groupByPixels } from './platform-tiles';
import { STAGE_SIDE } from './stage-size';
import { useLatestJob } from './use-latest-job';

/** Finished pictures by name, as object URLs. */
export type Renders = ReadonlyMap<string, string>;

/** The name of the one picture that shows when no platform is chosen. */
export const WHOLE_ICON = '';

export function nameTile(preset: string, size: string): string {
  return `${preset}-${size}`;
}

interface RenderRequest {
  readonly options: ProcessingOptions;
  readonly presets: readonly PlatformPreset[];
  /** Changes with the image. */
  readonly loadSource: () => Promise<string>;
}

/** The compositor's own pictures of the icon; null until they are there, all at once. */
export function useRenders({ options, presets, loadSource }: RenderRequest): Renders | null {
  const [made, setMade] = useState<{ readonly for: readonly unknown[]; readonly renders: Renders } | null>(null);
  const changes = [options, presets, loadSource];

  useLatestJob(async (signal) => {
    try {
      const [source, compositor] = await Promise.all([loadSource(), import('@/lib/generator/compositor')]);
      if (signal.aborted) return;
      const files: [string[], Promise<Blob>][] =
        presets.length === 0
          ? [[[WHOLE_ICON], compositor.generatePreviewBlob(source, STAGE_SIDE, options)]]
          : groupByPixels(listSizes(presets)).map((group) => {
              const [{ width, height }] = group;
              const names = group.map(({ preset, name }) => nameTile(preset, name));
              return [names, compositor.generateIconPNG(source, Math.min(width, height), options)];
            });
      const blobs = await Promise.all(files.map(([, file]) => file));
      if (signal.aborted) return;
      const urls = blobs.map((blob) => URL.createObjectURL(blob));
      const renders = new Map(
        files.flatMap(([names], index) => names.map((name) => [name, urls[index] ?? ''] as const)),
      );
      setMade({ for: changes, renders });
    } catch (error) {
      console.error('Preview render error:', error);
    }
  }, changes);

  useEffect(() => {
    return () => {
      for (const url of new Set(made?.renders.values())) URL.revokeObjectURL(url);
    };
  }, [made]);

  const isCurrent = made?.for.every((change, index) => change === changes[index]);
  if (made && !isCurrent) setMade(null);
  return isCurrent ? (made?.renders ?? null) : null;
}

function listSizes(presets: readonly PlatformPreset[]) {
  return presets.flatMap(({ name: preset, sizes }) => sizes.map((size) => ({ ...size, preset })));
}
