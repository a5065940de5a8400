// Messages between a page and its background-removal worker.

/** Runs the networks on the graphics card ("webgpu") or on the processor ("wasm"). */
export type BackgroundRemovalProvider = 'webgpu' | 'wasm';

export interface BackgroundRemovalProgress {
  readonly phase: 'downloading' | 'processing';
  /** In whole percent. */
  readonly progress: number;
  readonly detail: string;
}

export interface BackgroundRemovalModelFile {
  readonly id: string;
  readonly url: string;
  readonly bytes: number;
  /** In lower-case hex. */
  readonly sha256: string;
}

export type BackgroundRemovalStage = 'depth' | 'matting' | 'refiner';

export interface BackgroundRemovalAssets {
  readonly model: Readonly<Record<BackgroundRemovalStage, BackgroundRemovalModelFile>>;
  /** The inference engine. */
  readonly wasmUrl: string;
}

export interface BackgroundRemovalDiagnostic {
  readonly level: 'info' | 'warn' | 'error';
  readonly event: string;
  readonly provider: BackgroundRemovalProvider;
  /** The current network, or the last step of an attempt that stalled. */
  readonly stage?: string;
  readonly details?: Readonly<Record<string, number | string>>;
}

export interface BackgroundRemovalWorkerRequest {
  readonly type: 'process';
  readonly blob: Blob;
  readonly assets: BackgroundRemovalAssets;
  readonly provider: BackgroundRemovalProvider;
}

/** The response to a request: any number of "progress" and "diagnostic" messages, then one "complete" or "error". */
export type BackgroundRemovalWorkerMessage =
  | ({ readonly type: 'progress' } & BackgroundRemovalProgress)
  | { readonly type: 'diagnostic'; readonly diagnostic: BackgroundRemovalDiagnostic }
  | { readonly type: 'complete'; readonly blob: Blob }
  | { readonly type: 'error'; readonly message: string; readonly provider: BackgroundRemovalProvider };
