// Keeps the files of the neural networks that run on this device. They can't be downloaded yet, so all are missing.
import { EventEmitter } from 'node:events';
import { mkdir } from 'node:fs/promises';
import type { DesktopModelProgress, DesktopModelStatus } from '@/desktop/shared/models';

export interface ModelManagerDiagnostic {
  readonly level: 'info' | 'error';
  readonly scope: 'model-manager';
  readonly event: string;
  readonly details: Readonly<Record<string, string | number | boolean | null>>;
}

interface ModelManagerEvents {
  progress: [DesktopModelProgress];
  diagnostic: [ModelManagerDiagnostic];
}

export interface ModelManagerOptions {
  readonly cacheRoot: string;
  /** Where the files are downloaded from. */
  readonly baseUrl?: string;
}

const MODEL = { modelId: 'snap', version: '0.1.0', totalBytes: 140_279_407 };

export class DesktopModelManager extends EventEmitter<ModelManagerEvents> {
  readonly #cacheRoot: string;

  constructor({ cacheRoot }: ModelManagerOptions) {
    super();
    this.#cacheRoot = cacheRoot;
  }

  async init(): Promise<void> {
    await mkdir(this.#cacheRoot, { recursive: true });
  }

  async getStatus(modelId: string): Promise<DesktopModelStatus> {
    if (modelId !== MODEL.modelId) throw new Error(`Unknown model: ${modelId}`);
    return { ...MODEL, state: 'missing', cachedBytes: 0, files: [], error: null };
  }

  /** Downloads what is missing. */
  async ensure(modelId: string): Promise<DesktopModelStatus> {
    await this.getStatus(modelId);
    throw new TypeError('fetch failed');
  }

  remove(modelId: string): Promise<DesktopModelStatus> {
    return this.getStatus(modelId);
  }

  /** The path of a complete file of the current model, else null. */
  async resolveCachedFile(_modelId: string, _version: string, _fileName: string): Promise<string | null> {
    return null;
  }
}
