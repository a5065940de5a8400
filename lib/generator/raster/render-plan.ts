// Plans which images a list of sizes needs, and in which order.
import type { PresetSize } from '../presets/types';
import type { ExportScale, IconExportOptions, IconFormat } from '../processing-options';

/** One image and all the sizes that share it. */
export interface RenderStep {
  readonly size: PresetSize;
  readonly sizes: readonly PresetSize[];
  readonly scale: ExportScale;
  readonly format: IconFormat;
}

/** The metadata of a finished image. */
export interface RenderedSize {
  readonly name: string;
  /** The size at scale 1. */
  readonly width: number;
  readonly height: number;
  readonly scale: ExportScale;
  readonly format: IconFormat;
}

/** Sizes with equal dimensions and preferred format share an image. Ordered by scale, then largest first. */
export function planRenderSteps(
  sizes: readonly PresetSize[],
  { scales, formats }: Pick<IconExportOptions, 'scales' | 'formats'>,
): RenderStep[] {
  const groups = Map.groupBy(
    sizes,
    ({ width, height, preferredFormat }) => `${width}x${height}:${preferredFormat ?? ''}`,
  );
  const sorted = [...groups.values()]
    .flatMap((group) => (group[0] ? [{ size: group[0], sizes: group }] : []))
    .sort((first, second) => second.size.width * second.size.height - first.size.width * first.size.height);
  return scales.flatMap((scale) =>
    sorted.flatMap((group) => {
      const wanted = group.size.preferredFormat ? [group.size.preferredFormat] : formats;
      return wanted.map((format) => ({ ...group, scale, format }));
    }),
  );
}

/**
 * Renders all steps in parallel and returns one image per size, in the order of the steps. Progress is reported in the
 * same order.
 */
export async function runRenderSteps<Image>(
  steps: readonly RenderStep[],
  onProgress: ((done: number, total: number) => void) | undefined,
  render: (step: RenderStep) => Promise<Image>,
): Promise<(RenderedSize & Image)[]> {
  const pending = steps.map(render);
  // Several steps may fail at once, but only the first failure in order is thrown.
  for (const image of pending) image.catch(() => {});
  const icons: (RenderedSize & Image)[] = [];
  for (const [index, { sizes, scale, format }] of steps.entries()) {
    const image = await pending[index];
    if (!image) continue;
    icons.push(...sizes.map(({ name, width, height }) => ({ name, width, height, scale, format, ...image })));
    onProgress?.(index + 1, steps.length);
  }
  return icons;
}
