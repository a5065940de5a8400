// What a page and its worker tell each other while the worker cuts a subject out of its ground.

/** What runs the networks: the graphics card, or the processor. */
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
  /** The network at work, or what the attempt did last. */
  readonly stage?: string;
  readonly details?: Readonly<Record<string, number | string>>;
}

export interface BackgroundRemovalWorkerRequest {
  readonly type: 'process';
  readonly blob: Blob;
  readonly assets: BackgroundRemovalAssets;
  readonly provider: BackgroundRemovalProvider;
}

/** A request is answered by any number of the first two, and then one of the others. */
export type BackgroundRemovalWorkerMessage =
  | ({ readonly type: 'progress' } & BackgroundRemovalProgress)
  | { readonly type: 'diagnostic'; readonly diagnostic: BackgroundRemovalDiagnostic }
  | { readonly type: 'complete'; readonly blob: Blob }
  | { readonly type: 'error'; readonly message: string; readonly provider: BackgroundRemovalProvider };
