import { type VectorizeOptions, vectorizeImageBlob } from '@/lib/image-tools/vectorize';
import { mapConcurrently } from '@/lib/utils/map-concurrently';
import { MAX_WORKERS } from '@/lib/utils/worker-pool';
import { createYielder } from '@/lib/utils/yield-to-event-loop';
import type { IconSetCrop } from '../crops';
import { changeSvgRoot } from '../svg-document';
import { iconWorkers } from '../worker';

const OPTIONS: VectorizeOptions = {
  pathPrecision: 2,
  colorPrecision: 8,
  filterSpeckle: 4,
  mode: 'spline',
  lengthThreshold: 1,
  cornerThreshold: 60,
  spliceThreshold: 45,
};
/** Holes are cut out because fonts need them. */
const MONOCHROME: VectorizeOptions = { ...OPTIONS, binary: true, hierarchical: 'cutout', layerDifference: 0 };
/** Shapes are stacked because the background would show through between shapes that only touch. */
const COLOR: VectorizeOptions = { ...OPTIONS, hierarchical: 'stacked', layerDifference: 16 };

/** Returns the icons with outlines in `svg`, except animated ones. `onProgress` gets the number of finished icons. */
export function vectorizeIconSetCrops(
  crops: readonly IconSetCrop[],
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
): Promise<IconSetCrop[]> {
  let done = 0;
  const yieldToEventLoop = createYielder();
  return mapConcurrently(crops, MAX_WORKERS, async (crop) => {
    signal?.throwIfAborted();
    const hasNativeSvg = crop.nativeSvg && crop.svg;
    const traced = crop.animation || hasNativeSvg ? crop : { ...crop, svg: await trace(crop, signal) };
    onProgress?.(++done);
    await yieldToEventLoop();
    return traced;
  });
}

/** Reuses outlines that were traced before. */
async function trace({ png, monochrome, name, size, svg }: IconSetCrop, signal?: AbortSignal): Promise<string> {
  const outlines = svg || (await vectorizeImageBlob(png, monochrome ? MONOCHROME : COLOR, signal)).svg;
  if (!outlines.includes('<path')) throw new Error(`No vector artwork found: ${name}`);
  return changeSvgRoot(outlines, { viewBox: `0 0 ${size} ${size}` });
}

/** Prepares an icon from an SVG sheet for tracing in a single colour: its light parts become gaps. */
export async function flattenSvgCrop(crop: IconSetCrop, signal?: AbortSignal): Promise<IconSetCrop> {
  if (!crop.nativeSvg) return crop;
  const png = await iconWorkers.run<Blob>({ task: 'flatten', image: crop.png, side: crop.size }, signal);
  return { ...crop, png, svg: undefined, nativeSvg: undefined };
}
