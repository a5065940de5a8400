/** The message with which a pool's worker responds to a request. */
export type WorkerResponse<Result = unknown> = { readonly result: Result } | { readonly error: unknown };

export const MAX_WORKERS = Math.min(8, globalThis.navigator?.hardwareConcurrency || 1);

const IDLE_MS = 30_000;

/** The part of `Worker` that the pool uses. */
export interface PoolWorker {
  postMessage(message: unknown, transfer: Transferable[]): void;
  addEventListener(
    type: string,
    listener: (event: MessageEvent & ErrorEvent) => void,
    options: AddEventListenerOptions,
  ): void;
  terminate(): void;
}

interface PoolLimits<Request> {
  readonly workers?: number;
  /** The timeout of a request, counted from when a worker starts on it. After that, the worker is terminated. */
  readonly timeoutMs?: (request: Request) => number;
}

/**
 * Runs each request in a worker of its own, by default up to `MAX_WORKERS` at once. Idle workers are kept for a while
 * because starting a worker takes longer than most requests.
 */
export class WorkerPool<Request> {
  private readonly start: () => PoolWorker;
  private readonly limits: PoolLimits<Request>;
  private idle: PoolWorker[] = [];
  private busy = 0;
  private readonly waiting: (() => void)[] = [];
  private idleTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(start: () => PoolWorker, limits: PoolLimits<Request> = {}) {
    this.start = start;
    this.limits = limits;
  }

  /** Rejects with the signal's reason when `signal` aborts, and with a "TimeoutError" after the timeout. */
  async run<Result>(request: Request, signal?: AbortSignal, transfer: Transferable[] = []): Promise<Result> {
    signal?.throwIfAborted();
    if (this.busy >= (this.limits.workers ?? MAX_WORKERS))
      await new Promise<void>((resolve) => this.waiting.push(resolve));
    else this.busy++;
    try {
      signal?.throwIfAborted();
      const worker = this.idle.pop() ?? this.start();
      try {
        const result = await sendRequest<Result>(worker, request, this.addTimeout(request, signal), transfer);
        this.idle.push(worker);
        return result;
      } finally {
        if (!this.idle.includes(worker)) worker.terminate();
      }
    } finally {
      const next = this.waiting.shift();
      if (next) next();
      else this.busy--;
      this.scheduleTermination();
    }
  }

  private addTimeout(request: Request, signal: AbortSignal | undefined): AbortSignal | undefined {
    const timeoutMs = this.limits.timeoutMs?.(request);
    if (timeoutMs === undefined) return signal;
    return AbortSignal.any([AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])]);
  }

  /** Terminates the idle workers. Later requests start new ones. */
  terminateIdle(): void {
    for (const worker of this.idle) worker.terminate();
    this.idle = [];
  }

  private scheduleTermination(): void {
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.terminateIdle(), IDLE_MS);
  }
}

async function sendRequest<Result>(
  worker: PoolWorker,
  request: unknown,
  signal: AbortSignal | undefined,
  transfer: Transferable[],
): Promise<Result> {
  const end = new AbortController();
  const response = new Promise<WorkerResponse<Result>>((resolve, reject) => {
    const options = { signal: end.signal };
    worker.addEventListener('message', ({ data }: MessageEvent<WorkerResponse<Result>>) => resolve(data), options);
    worker.addEventListener(
      'error',
      ({ message }) => reject(new Error(message || 'Failed to start the worker')),
      options,
    );
    signal?.addEventListener('abort', () => reject(signal.reason), options);
    worker.postMessage(request, transfer);
  });
  try {
    const settled = await response;
    if ('error' in settled) throw settled.error;
    return settled.result;
  } finally {
    end.abort();
  }
}
