// Spreads work over several workers, at most one per core. Workers start on demand and are ended when idle.
import { yieldToEventLoop } from '@/lib/utils/yield-to-event-loop';
import {
  describeImage,
  type ImageRecipe,
  type KeptImage,
  keepRecent,
  LARGE_PIXELS,
  type RasterOutputs,
  type RasterRequest,
  type SharedImage,
} from './recipes';

/** An image and all images derived from it. One worker makes them all, so that pixels needn't be copied around. */
export interface ImageFamily {
  /** The base icon from which the family's images are made. */
  readonly baseIcon?: SharedImage;
  /** The source bitmap from which a base icon is painted. */
  readonly sourceBitmap?: SharedImage;
  /** The id that the family's first image gets when it is shared. */
  readonly shareAs?: number;
  /** The pixel count of the family's first image, as a measure of the work. */
  readonly pixels: number;
  worker?: PoolWorker;
}

interface PoolWorker {
  readonly worker: Worker;
  /** The base icons and source bitmaps that the worker keeps, oldest first. */
  baseIcons: readonly KeptImage[];
  sourceBitmaps: readonly KeptImage[];
  readonly jobs: Map<number, Job>;
  /** Resolves once all requests so far have been posted to the worker. */
  sent: Promise<unknown>;
}

interface Job {
  readonly cost: number;
  readonly settle: (response: MessageEvent) => void;
  readonly fail: (error: Error) => void;
}

const MAX_WORKERS = 8;
const IDLE_MS = 30_000;

/** Rough costs in milliseconds. */
const START_COST = 30;
const SEND_COST = 20;
const JOB_COST = 6;
const COST_PER_PIXEL = 1e-4;

export class RasterWorkerPool {
  private readonly limit = Math.min(MAX_WORKERS, globalThis.navigator?.hardwareConcurrency || 1);
  private workers: PoolWorker[] = [];
  private lastId = 0;
  private lastCopy: Promise<unknown> = Promise.resolve();
  private idleTimer: ReturnType<typeof setTimeout> | undefined;

  /** Starts workers for this many images, so that they are ready once the base icon is painted. */
  prepare(images: number): void {
    while (this.workers.length < Math.min(this.limit, images)) this.startWorker();
    this.scheduleTermination();
  }

  run<Name extends keyof RasterOutputs>(
    family: ImageFamily,
    recipe: ImageRecipe,
    output: Name,
  ): Promise<RasterOutputs[Name]> {
    clearTimeout(this.idleTimer);
    const chosen = family.worker && this.workers.includes(family.worker) ? family.worker : this.choose(family);
    family.worker = chosen;
    const id = ++this.lastId;
    const baseIcon = findMissing(chosen.baseIcons, family.baseIcon);
    if (baseIcon) chosen.baseIcons = keepRecent(chosen.baseIcons, describeImage(baseIcon));
    const sourceBitmap = findMissing(chosen.sourceBitmaps, family.sourceBitmap);
    if (sourceBitmap) chosen.sourceBitmaps = keepRecent(chosen.sourceBitmaps, describeImage(sourceBitmap));
    const isNew = output === 'shared' && family.shareAs !== undefined;
    const keepAs = isNew ? { id: family.shareAs, bytes: 4 * family.pixels } : undefined;
    if (keepAs) {
      const list = recipe.step === 'paint' ? 'baseIcons' : 'sourceBitmaps';
      chosen[list] = keepRecent(chosen[list], keepAs);
    }
    return new Promise((resolve, reject) => {
      chosen.jobs.set(id, {
        cost: JOB_COST + family.pixels * COST_PER_PIXEL,
        settle: ({ data }) => {
          if (!('error' in data)) return resolve(data.output);
          // The worker may not have kept the images of the request, so all images are sent to it again.
          chosen.baseIcons = [];
          chosen.sourceBitmaps = [];
          reject(new Error(data.error));
        },
        fail: reject,
      });
      const request: RasterRequest = { id, recipe, output, keepAs, baseIcon, sourceBitmap };
      if (baseIcon || sourceBitmap) this.waitToCopy(chosen);
      chosen.sent = chosen.sent.then(() => chosen.worker.postMessage(request)).catch(reject);
    });
  }

  /** An image for all workers is copied for each of them. Pauses between the copies keep the page responsive. */
  private waitToCopy(worker: PoolWorker): void {
    this.lastCopy = Promise.all([this.lastCopy, worker.sent]).then(yieldToEventLoop);
    worker.sent = this.lastCopy;
  }

  /** Returns the worker that will be done first, or a new one when all are busy. */
  private choose({ baseIcon, sourceBitmap, pixels }: ImageFamily): PoolWorker {
    const [first] = this.workers;
    // A single worker makes all large images because each takes a lot of memory.
    if (first && pixels > LARGE_PIXELS) return first;
    const estimateCost = (worker: PoolWorker) => {
      const isMissing = findMissing(worker.baseIcons, baseIcon) ?? findMissing(worker.sourceBitmaps, sourceBitmap);
      const send = isMissing ? SEND_COST : 0;
      return worker.jobs.values().reduce((sum, { cost }) => sum + cost, send);
    };
    const [best] = this.workers.toSorted((first, second) => estimateCost(first) - estimateCost(second));
    if (best && (this.workers.length >= this.limit || estimateCost(best) < START_COST)) return best;
    return this.startWorker();
  }

  private startWorker(): PoolWorker {
    const worker = new Worker(new URL('./raster.worker.ts', import.meta.url), { type: 'module' });
    const started: PoolWorker = { worker, baseIcons: [], sourceBitmaps: [], jobs: new Map(), sent: Promise.resolve() };
    worker.onmessage = (response) => {
      const job = started.jobs.get(response.data.id);
      started.jobs.delete(response.data.id);
      job?.settle(response);
      this.scheduleTermination();
    };
    worker.onerror = ({ message }) => {
      this.terminate([started]);
      for (const { fail } of started.jobs.values()) fail(new Error(message || 'Failed to start the image worker'));
    };
    this.workers.push(started);
    return started;
  }

  /** Schedules the end of all workers for when they have been idle for a while. */
  private scheduleTermination(): void {
    if (this.workers.some(({ jobs }) => jobs.size > 0)) return;
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.terminate(this.workers), IDLE_MS);
  }

  private terminate(workers: readonly PoolWorker[]): void {
    for (const { worker } of workers) worker.terminate();
    this.workers = this.workers.filter((worker) => !workers.includes(worker));
  }
}

function findMissing(kept: readonly KeptImage[], image: SharedImage | undefined): SharedImage | undefined {
  return kept.some(({ id }) => id === image?.id) ? undefined : image;
}
