// Removes the background of an image with a mask, which three networks compute one after the other.
import { BACKGROUND_REMOVAL_MODEL } from './model';
import { type RemovalRun, runModelStage } from './model-stage';
import { applyMask, type Plane, resizeMask, resizePixels, type Size, type Surface } from './surfaces';

const { depthSize, mattingSize, refinerMaxSize } = BACKGROUND_REMOVAL_MODEL.inference;

/** Mean and standard deviation of red, green and blue in the depth network's training data. */
const MEANS = [0.485, 0.456, 0.406];
const DEVIATIONS = [0.229, 0.224, 0.225];

/** Clears the background on the image's own surface and returns the result as a file. */
export async function runBackgroundRemovalPipeline(surface: Surface, run: RemovalRun): Promise<Blob> {
  const input = await makeRefinerInput(surface, run);
  const { width, height } = input;
  const refined = await runModelStage(run, 'refiner', input);
  await applyMask(surface, { ...refined, width, height });
  run.report('processing', 100, 'Finalizing original-resolution PNG');
  return surface.canvas.convertToBlob({ type: 'image/png' });
}

/** A separate function, so that the outputs of the first two networks can be freed: only the joined planes are kept. */
async function makeRefinerInput(source: Surface, run: RemovalRun) {
  run.report('processing', 5, `Depth estimation (${run.provider})`);
  const depth = await estimateDepth(source, run);
  run.report('processing', 40, 'Foreground matting');
  const alpha = await estimateAlpha(source, depth, run);
  run.report('processing', 70, 'Edge refinement');
  const { width, height } = source.canvas;
  const size = getRefinerSize({ width, height });
  const planes = [await resizeMask(depth, size), await resizeMask(alpha, size)];
  return { ...size, name: 'rgbd_alpha_input', values: joinPlanes(await resizePixels(source, size), planes) };
}

async function estimateDepth(source: Surface, run: RemovalRun): Promise<Plane> {
  const size = { width: depthSize, height: depthSize };
  const values = joinPlanes(await resizePixels(source, size), []);
  const area = depthSize ** 2;
  for (let index = 0; index < values.length; index += 1) {
    const channel = Math.floor(index / area);
    values[index] = ((values[index] ?? 0) - (MEANS[channel] ?? 0)) / (DEVIATIONS[channel] ?? 1);
  }
  return normalizeValues(await runModelStage(run, 'depth', { ...size, name: 'image', values }));
}

async function estimateAlpha(source: Surface, depth: Plane, run: RemovalRun): Promise<Plane> {
  const size = { width: mattingSize, height: mattingSize };
  const values = joinPlanes(await resizePixels(source, size), [await resizeMask(depth, size)]);
  return { ...(await runModelStage(run, 'matting', { ...size, name: 'rgbd_input', values })), ...size };
}

/** Scales the values so that the nearest pixel becomes 1 and the farthest 0. */
function normalizeValues(plane: Plane): Plane {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const value of plane.values) {
    if (value < min) min = value;
    if (value > max) max = value;
  }
  const range = max - min || 1;
  return { ...plane, values: plane.values.map((value) => (value - min) / range) };
}

export function getRefinerSize({ width, height }: Size): Size {
  const longer = Math.max(width, height);
  if (longer <= refinerMaxSize) return { width, height };
  const shrink = (length: number) => Math.max(1, Math.round((length * refinerMaxSize) / longer));
  return { width: shrink(width), height: shrink(height) };
}

/** Joins the channels red, green and blue, scaled to 0..1, and the given planes, one after the other. */
function joinPlanes({ data, width, height }: ImageData, planes: readonly Plane[]): Float32Array {
  const area = width * height;
  const values = new Float32Array((3 + planes.length) * area);
  for (let channel = 0; channel < 3; channel += 1) {
    for (let pixel = 0; pixel < area; pixel += 1) {
      values[channel * area + pixel] = (data[4 * pixel + channel] ?? 0) / 255;
    }
  }
  for (const [index, plane] of planes.entries()) values.set(plane.values, (3 + index) * area);
  return values;
}
