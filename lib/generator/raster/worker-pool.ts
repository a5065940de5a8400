// Spreads tasks over as many workers as the machine has cores. Workers start when work waits and end when none comes.
import { KEPT_DRAWINGS, type KeptDrawing, type RasterTaskName, type RasterTasks } from './tasks';

interface PoolWorker {
  readonly worker: Worker;
  /** The drawings that it keeps, oldest first. */
  readonly drawings: number[];
  busy: boolean;
}

const MAX_WORKERS = 8;
const IDLE_MS = 30_000;

export class RasterWorkerPool {
  private readonly limit = Math.min(MAX_WORKERS, navigator.hardwareConcurrency || 1);
  private readonly queue: ((worker: PoolWorker) => void)[] = [];
  private workers: PoolWorker[] = [];
  private idleTimer: ReturnType<typeof setTimeout> | undefined;

  run<Name extends RasterTaskName>(
    task: Name,
    input: RasterTasks[Name]['input'],
  ): Promise<RasterTasks[Name]['output']> {
    return this.enqueue(task, () => input);
  }

  /** Scales a drawing; its pixels are sent along only when the worker hasn't got them yet. */
  resize(drawing: Required<KeptDrawing>, size: number, sharpen: boolean): Promise<ImageData> {
    return this.enqueue('resize', (worker) => {
      if (worker.drawings.includes(drawing.id)) return { drawing: { id: drawing.id }, size, sharpen };
      worker.drawings.push(drawing.id);
      if (worker.drawings.length > KEPT_DRAWINGS) worker.drawings.shift();
      return { drawing, size, sharpen };
    });
  }

  private enqueue<Name extends RasterTaskName>(
    task: Name,
    createInput: (worker: PoolWorker) => RasterTasks[Name]['input'],
  ): Promise<RasterTasks[Name]['output']> {
    return new Promise((resolve, reject) => {
      this.queue.push((one) => {
        one.worker.onmessage = ({ data }) => {
          if ('error' in data) reject(new Error(data.error));
          else resolve(data.output);
          this.release(one);
        };
        one.worker.onerror = ({ message }) => {
          reject(new Error(message || 'The image worker could not start'));
          this.dismiss(one);
        };
        one.worker.postMessage({ task, input: createInput(one) });
      });
      this.startNext();
    });
  }

  private startNext(): void {
    clearTimeout(this.idleTimer);
    while (this.queue.length > 0) {
      const worker = this.workers.find(({ busy }) => !busy) ?? this.hire();
      if (!worker) return;
      worker.busy = true;
      this.queue.shift()?.(worker);
    }
    if (this.workers.every(({ busy }) => !busy)) this.idleTimer = setTimeout(() => this.dismissAll(), IDLE_MS);
  }

  private hire(): PoolWorker | undefined {
    if (this.workers.length >= this.limit) return undefined;
    const worker = new Worker(new URL('./raster.worker.ts', import.meta.url), { type: 'module' });
    const hired = { worker, drawings: [], busy: false };
    this.workers.push(hired);
    return hired;
  }

  private release(worker: PoolWorker): void {
    worker.busy = false;
    this.startNext();
  }

  private dismiss(worker: PoolWorker): void {
    worker.worker.terminate();
    this.workers = this.workers.filter((one) => one !== worker);
    this.startNext();
  }

  private dismissAll(): void {
    for (const { worker } of this.workers) worker.terminate();
    this.workers = [];
  }
}
