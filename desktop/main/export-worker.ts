// Icons are drawn by the page engine: in an open page, or in a hidden one that the host keeps while there is work.
import type {
  ExportWorkerRenderResponse,
  ExportWorkerRequest,
  ExportWorkerResult,
} from '@/desktop/shared/export-worker';
import type { Shell, ShellPage, ShellWindow } from '@/desktop/shell/types';
import { sendToPage } from './bridge-handlers';
import { DESKTOP_RENDERER_PROTOCOL } from './configuration';
import { registerDesktopExternalNavigation } from './external-navigation';
import { registerDesktopWindowLogging } from './logging';
import { readDuration } from './settings';

type WorkerShell = Pick<Shell, 'createWindow' | 'openExternal'>;

interface Worker {
  readonly window: ShellWindow;
  /** Called when the page is ready for requests. */
  readonly markReady: () => void;
  /** Ends the page if it doesn't respond any more. A page that is only busy continues. */
  readonly endIfUnresponsive: () => void;
  /** Settles when the page can be used, or never will be. */
  readonly usable: Promise<void>;
}

interface PendingRender {
  readonly resolve: (result: ExportWorkerResult) => void;
  readonly reject: (error: Error) => void;
  readonly timer: NodeJS.Timeout;
}

const LOAD_TIMEOUT_MS = 60_000;
const READY_TIMEOUT_MS = 60_000;
const RENDER_TIMEOUT_MS = 120_000;

const NOT_AVAILABLE = 'Desktop export worker is not available';

/** The page has crashed, which ends all renders in progress. */
class WorkerCrashed extends Error {
  constructor() {
    super(NOT_AVAILABLE);
  }
}

export const EXPORT_WORKER_IDLE_MS = readDuration('GLIMBRA_DESKTOP_EXPORT_WORKER_IDLE_MS', 120_000, 10_000);

export class DesktopExportWorker {
  readonly #shell: WorkerShell;
  readonly #getRendererUrl: () => string | null;
  readonly #pending = new Map<string, PendingRender>();
  /** Ids of renders that have timed out, but may still be running in the page. */
  readonly #timedOut = new Set<string>();
  #worker: Worker | null = null;
  /** Settles when all icon packs so far are done; null while none is being made. */
  #packQueue: Promise<void> | null = null;
  #idleTimer: NodeJS.Timeout | undefined;

  /** `getRendererUrl` returns the URL of the editor's page, from which the worker's is derived. */
  constructor(shell: WorkerShell, getRendererUrl: () => string | null) {
    this.#shell = shell;
    this.#getRendererUrl = getRendererUrl;
  }

  /** Icon packs are made one at a time: each takes hundreds of megabytes. Its time limit starts when its turn comes. */
  render(request: ExportWorkerRequest): Promise<ExportWorkerResult> {
    if (request.kind !== 'icon-pack') return this.#renderWithRetry(request);
    const start = () => this.#renderWithRetry(request);
    const result = this.#packQueue ? this.#packQueue.then(start) : start();
    const forget = () => {
      if (this.#packQueue === done) this.#packQueue = null;
    };
    const done: Promise<void> = result.then(forget, forget);
    this.#packQueue = done;
    return result;
  }

  /** Opens the page ahead of expected work because it takes a second to start. */
  prepare(): void {
    this.ensureWindow().then(
      () => this.scheduleIdleCleanup(),
      () => {}, // the next render reports the failure
    );
  }

  /** Makes a small image of an external file. If it can't be drawn, rejects with the message of an `ImageRefusal`. */
  drawFile(file: Uint8Array, mimeType: string, side: number): Promise<ExportWorkerResult> {
    return this.render({ kind: 'drawing', file, mimeType, fileName: 'The image', side });
  }

  async #renderWithRetry(request: ExportWorkerRequest): Promise<ExportWorkerResult> {
    try {
      return await this.#render(request);
    } catch (error) {
      if (!(error instanceof WorkerCrashed)) throw error;
      return this.#render(request); // one retry: another request may have been too much for the page
    }
  }

  async #render(request: ExportWorkerRequest): Promise<ExportWorkerResult> {
    const { page, isDestroyed } = await this.ensureWindow();
    if (isDestroyed || page.isDestroyed) throw new Error(NOT_AVAILABLE);
    const id = `export_${Date.now()}_${Math.random().toString(36).slice(2)}`;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.#timedOut.add(id);
        this.#take(id)?.reject(new Error(`Desktop export worker timed out: ${request.kind}`));
        this.#worker?.endIfUnresponsive();
      }, RENDER_TIMEOUT_MS);
      this.#pending.set(id, { resolve, reject, timer });
      try {
        sendToPage(page, 'desktop:exports:render-request', { id, request });
      } catch {
        this.#take(id)?.reject(new Error(NOT_AVAILABLE));
      }
    });
  }

  /** Takes the page's response to a request. Responses after the timeout are dropped. */
  handleResult(response: ExportWorkerRenderResponse): void {
    this.#timedOut.delete(response.id);
    const render = this.#take(response.id);
    const error = 'error' in response && response.error;
    if (!error && 'result' in response && response.result) render?.resolve(response.result);
    else render?.reject(new Error(error || 'Desktop export worker returned no result'));
  }

  /** Ignores all pages but the worker's. */
  handleReady(pageId: number): void {
    if (this.#worker?.window.page.id === pageId) this.#worker.markReady();
  }

  /** Pending requests end with their own timeout. */
  close(): void {
    this.cancelIdleCleanup();
    const worker = this.#worker;
    this.#worker = null;
    worker?.window.destroy();
  }

  cancelIdleCleanup(): void {
    clearTimeout(this.#idleTimer);
    this.#idleTimer = undefined;
  }

  scheduleIdleCleanup(): void {
    this.cancelIdleCleanup();
    if (this.#pending.size > 0 || !this.#worker) return;
    this.#idleTimer = setTimeout(() => {
      if (this.#pending.size === 0) this.close();
    }, EXPORT_WORKER_IDLE_MS).unref();
  }

  getExportWorkerUrl(): string {
    const rendererUrl = this.#getRendererUrl();
    if (!rendererUrl) throw new Error('Desktop renderer URL is not ready');
    const url = new URL(rendererUrl);
    const isPackaged = url.protocol === `${DESKTOP_RENDERER_PROTOCOL}:`;
    url.pathname = isPackaged ? '/export-worker/index.html' : '/desktop/export-worker';
    url.search = '';
    url.hash = '';
    return url.href;
  }

  /** Resolves to the worker's window once its page is ready for requests. */
  async ensureWindow(): Promise<ShellWindow> {
    this.cancelIdleCleanup();
    this.#worker ??= this.#open();
    const { window, usable } = this.#worker;
    await usable;
    return window;
  }

  #open(): Worker {
    this.#timedOut.clear();
    const url = this.getExportWorkerUrl();
    const window = this.#shell.createWindow({
      title: 'Glimbra Export Worker',
      width: 1024,
      height: 1024,
      profile: 'worker',
    });
    registerDesktopExternalNavigation(this.#shell, window);
    registerDesktopWindowLogging(window);
    const ready = createSignal();
    let reason = new Error(NOT_AVAILABLE);
    const closed = new Promise<never>((_, reject) => {
      window.once('closed', () => {
        this.#forget(window);
        reject(reason);
      });
    });
    const giveUp = () => {
      reason = new WorkerCrashed();
      const pendingIds = [...this.#pending.keys()];
      window.destroy();
      for (const id of pendingIds) this.#take(id)?.reject(reason);
    };
    window.page.once('process-gone', giveUp);
    let isUnresponsive = false;
    const endIfUnresponsive = () => {
      if (isUnresponsive && this.#timedOut.size > 0) giveUp();
    };
    window.on('unresponsive', () => {
      isUnresponsive = true;
      endIfUnresponsive();
    });
    window.on('responsive', () => {
      isUnresponsive = false;
    });
    const usable = this.#prepare(window, url, ready.promise, giveUp);
    const worker: Worker = {
      window,
      markReady: ready.resolve,
      endIfUnresponsive,
      usable: Promise.race([usable, closed]),
    };
    worker.usable.catch(() => {
      // Callers get the error from `usable`. The next call opens a new window.
      if (!window.isDestroyed) window.destroy();
    });
    return worker;
  }

  async #prepare({ page }: ShellWindow, url: string, ready: Promise<void>, giveUp: () => void): Promise<void> {
    const loaded = waitUntilLoaded(page);
    page.load(url);
    await withTimeout(LOAD_TIMEOUT_MS, loaded, 'Desktop export worker timed out while loading');
    // A page that reloads has lost all earlier requests.
    page.on('navigated', ({ isSameDocument }) => {
      if (!isSameDocument) giveUp();
    });
    await withTimeout(READY_TIMEOUT_MS, ready, 'Desktop export worker timed out while starting');
  }

  #forget(window: ShellWindow): void {
    if (this.#worker?.window !== window) return;
    this.cancelIdleCleanup();
    this.#worker = null;
  }

  #take(id: string): PendingRender | undefined {
    const render = this.#pending.get(id);
    if (!render) return undefined;
    clearTimeout(render.timer);
    this.#pending.delete(id);
    this.scheduleIdleCleanup();
    return render;
  }
}

function waitUntilLoaded(page: ShellPage): Promise<void> {
  return new Promise((resolve, reject) => {
    page.once('loaded', resolve);
    page.once('load-failed', ({ description }) =>
      reject(new Error(`Desktop export worker failed to load: ${description}`)),
    );
  });
}

function createSignal() {
  let resolve = () => {};
  const promise = new Promise<void>((done) => {
    resolve = done;
  });
  return { promise, resolve };
}

async function withTimeout(timeoutMs: number, work: Promise<void>, message: string): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, timeoutMs, new Error(message));
  });
  await Promise.race([work, timeout]).finally(() => clearTimeout(timer));
}
