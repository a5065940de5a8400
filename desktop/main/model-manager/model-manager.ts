// Caches the files of the neural networks that run on this device. They are downloaded on request and verified against
// the manifest.
import { createHash, randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { createReadStream, type Dirent } from 'node:fs';
import { type FileHandle, mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { DEFAULT_MODEL_BASE_URL } from '@/config/deployment';
import type { DesktopModelFileStatus, DesktopModelProgress, DesktopModelStatus } from '@/desktop/shared/models';
import {
  BACKGROUND_REMOVAL_MODEL,
  type OnDeviceModelFile,
  type OnDeviceModelManifest,
} from '@/lib/background-removal/model';
import { waitForNetwork } from '../network';
import { readChunks } from '../read-response';
import { fetchWithTimeout } from '../remote-api/response-timeout';

/** How long the server may be silent, before or during a response. */
const STALL_TIMEOUT_MS = 30_000;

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
  readonly baseUrl?: string;
  readonly manifest?: OnDeviceModelManifest;
  readonly fetchImplementation?: (url: string) => Promise<Response>;
  readonly stallTimeoutMs?: number;
}

/** A file with an unchanged stamp hasn't been modified since its checksum was verified. */
interface VerifiedFileStamp {
  readonly size: number;
  readonly mtimeMs: number;
  readonly ctimeMs: number;
}

const startTimer = () => {
  const start = performance.now();
  return () => Math.round(performance.now() - start);
};

export class DesktopModelManager extends EventEmitter<ModelManagerEvents> {
  private readonly cacheRoot: string;
  private readonly baseUrl: string;
  private readonly manifest: OnDeviceModelManifest;
  private readonly fetch: (url: string) => Promise<Response>;
  private readonly stallTimeoutMs: number;
  private readonly activeDownloads = new Map<string, Promise<DesktopModelStatus>>();
  private readonly verifiedFiles = new Map<string, VerifiedFileStamp>();
  private lastError: string | null = null;

  constructor({
    cacheRoot,
    baseUrl,
    manifest,
    fetchImplementation,
    stallTimeoutMs = STALL_TIMEOUT_MS,
  }: ModelManagerOptions) {
    super();
    this.cacheRoot = cacheRoot;
    this.baseUrl = baseUrl || DEFAULT_MODEL_BASE_URL;
    this.manifest = manifest ?? BACKGROUND_REMOVAL_MODEL;
    this.fetch =
      fetchImplementation ?? ((url) => waitForNetwork().then(() => fetchWithTimeout(url, {}, stallTimeoutMs)));
    this.stallTimeoutMs = stallTimeoutMs;
  }

  async init(): Promise<void> {
    await mkdir(this.cacheRoot, { recursive: true });
  }

  async getStatus(modelId: string): Promise<DesktopModelStatus> {
    this.assertKnownModel(modelId);
    const { id, version, totalBytes } = this.manifest;
    const files = await Promise.all(this.manifest.files.map((file) => this.getFileStatus(file)));
    const readyCount = files.filter(({ ready }) => ready).length;
    const getState = () => {
      if (readyCount === files.length) return 'ready';
      if (this.activeDownloads.has(id)) return 'downloading';
      return readyCount === 0 ? 'missing' : 'partial';
    };
    const cachedBytes = files.reduce((sum, file) => sum + file.cachedBytes, 0);
    return { modelId: id, version, state: getState(), totalBytes, cachedBytes, files, error: this.lastError };
  }

  /** Downloads missing files. Concurrent calls share one download. */
  async ensure(modelId: string): Promise<DesktopModelStatus> {
    this.assertKnownModel(modelId);
    const active = this.activeDownloads.get(modelId);
    if (active) return active;
    const task = this.ensureModel().finally(() => this.activeDownloads.delete(modelId));
    this.activeDownloads.set(modelId, task);
    return task;
  }

  /** Deletes all versions. */
  async remove(modelId: string): Promise<DesktopModelStatus> {
    this.assertKnownModel(modelId);
    if (this.activeDownloads.has(modelId)) throw new Error('Cannot remove a model while it is downloading');
    const { id, version } = this.manifest;
    await rm(join(this.cacheRoot, id), { recursive: true, force: true });
    this.verifiedFiles.clear();
    this.lastError = null;
    this.emitDiagnostic('info', 'cache_removed', { modelId: id, version });
    return this.getStatus(modelId);
  }

  /** Resolves to the path of a file of the current model, or null unless it has been downloaded completely. */
  async resolveCachedFile(modelId: string, version: string, fileName: string): Promise<string | null> {
    if (modelId !== this.manifest.id || version !== this.manifest.version) return null;
    const file = this.manifest.files.find(({ name }) => name === fileName);
    if (!file) return null;
    const path = this.getFilePath(file);
    return (await this.getExistingSize(path)) === file.bytes ? path : null;
  }

  private async getFileStatus(file: OnDeviceModelFile): Promise<DesktopModelFileStatus> {
    const { id, name: fileName, bytes } = file;
    const path = this.getFilePath(file);
    const ready = await this.validateFile(path, file);
    const cachedBytes = ready ? bytes : await this.getExistingSize(path);
    return { id, fileName, bytes, cachedBytes, ready, url: this.createLocalUrl(file) };
  }

  private async ensureModel(): Promise<DesktopModelStatus> {
    const getDuration = startTimer();
    const { id: modelId, version, totalBytes, files } = this.manifest;
    this.lastError = null;
    this.emitDiagnostic('info', 'ensure_started', { modelId, version, totalBytes });
    try {
      await mkdir(this.getVersionDirectory(), { recursive: true });
      await this.removePartialDownloads();
      let completedBytes = 0;
      for (const file of files) {
        await this.ensureFile(file, completedBytes);
        completedBytes += file.bytes;
      }
      await this.pruneObsoleteVersions();
      const status = await this.getStatus(modelId);
      const details = { modelId, version, durationMs: getDuration(), state: status.state };
      this.emitDiagnostic('info', 'ensure_completed', details);
      return status;
    } catch (failure) {
      const error = (failure instanceof Error && failure.message) || 'Model download failed';
      this.lastError = error;
      this.emitDiagnostic('error', 'ensure_failed', { modelId, version, durationMs: getDuration(), error });
      throw failure;
    }
  }

  private async ensureFile(file: OnDeviceModelFile, completedBytes: number): Promise<void> {
    const { id: modelId, version } = this.manifest;
    const fileDetails = { modelId, version, fileId: file.id, bytes: file.bytes };
    const path = this.getFilePath(file);
    const getValidationTime = startTimer();
    if (await this.validateFile(path, file)) {
      this.emitDiagnostic('info', 'cache_hit', { ...fileDetails, validationMs: getValidationTime() });
      this.emitProgress(file, completedBytes + file.bytes, file.bytes);
      return;
    }
    this.emitDiagnostic('info', 'download_started', { ...fileDetails, validationMs: getValidationTime() });
    const getDuration = startTimer();
    await rm(path, { recursive: true, force: true });
    this.verifiedFiles.delete(path);
    await this.downloadFile(file, completedBytes);
    this.emitDiagnostic('info', 'download_completed', { ...fileDetails, durationMs: getDuration() });
  }

  private emitDiagnostic(
    level: ModelManagerDiagnostic['level'],
    event: string,
    details: ModelManagerDiagnostic['details'],
  ): void {
    this.emit('diagnostic', { level, scope: 'model-manager', event, details });
  }

  private async downloadFile(file: OnDeviceModelFile, completedBytes: number): Promise<void> {
    const path = this.getFilePath(file);
    const partialPath = `${path}.${randomUUID()}.part`;
    const response = await this.fetch(this.createRemoteUrl(file));
    if (!response.ok || !response.body) {
      await response.body?.cancel();
      throw new Error(`Failed to download ${file.name}: HTTP ${response.status}`);
    }
    // A compressed download declares its compressed length.
    const declaredBytes = response.headers.has('content-encoding') ? 0 : Number(response.headers.get('content-length'));
    if (declaredBytes > 0 && Number.isFinite(declaredBytes) && declaredBytes !== file.bytes) {
      await response.body.cancel();
      throw new Error(`${file.name} content-length mismatch`);
    }
    try {
      await this.writeDownload(file, response, partialPath, completedBytes);
      await rm(path, { recursive: true, force: true });
      await rename(partialPath, path);
    } catch (error) {
      await rm(partialPath, { force: true });
      throw error;
    }
    this.verifiedFiles.set(path, await readStamp(path));
  }

  /** Writes the download to a file, and verifies its size and checksum. */
  private async writeDownload(
    file: OnDeviceModelFile,
    response: Response,
    path: string,
    completedBytes: number,
  ): Promise<void> {
    const hash = createHash('sha256');
    let received = 0;
    const output = await open(path, 'wx');
    const stall = new AbortController();
    const startTimer = () => setTimeout(() => stall.abort(new TypeError('fetch failed')), this.stallTimeoutMs);
    let timer = startTimer();
    try {
      for await (const chunk of readChunks(response, stall.signal)) {
        clearTimeout(timer); // a slow disk isn't a stalled download
        received += chunk.length;
        if (received > file.bytes) throw new Error(`${file.name} exceeds its manifest size`);
        hash.update(chunk);
        await writeWhole(output, chunk, file.name);
        this.emitProgress(file, completedBytes + received, received);
        timer = startTimer();
      }
      await output.sync();
    } finally {
      clearTimeout(timer);
      await output.close();
    }
    if (received !== file.bytes) throw new Error(`${file.name} size mismatch`);
    if (hash.digest('hex') !== file.sha256) throw new Error(`${file.name} checksum mismatch`);
  }

  /** Computes the checksum only if the file has changed since it was last verified. */
  private async validateFile(path: string, file: OnDeviceModelFile): Promise<boolean> {
    try {
      if ((await this.getExistingSize(path)) !== file.bytes) return false;
      const stamp = await readStamp(path);
      const known = this.verifiedFiles.get(path);
      if (known && isSameStamp(known, stamp)) return true;
      if ((await this.hashFile(path)) !== file.sha256) return false;
      this.verifiedFiles.set(path, stamp);
      return true;
    } catch {
      return false;
    }
  }

  private async hashFile(path: string): Promise<string> {
    const hash = createHash('sha256');
    await pipeline(createReadStream(path), hash);
    return hash.digest('hex');
  }

  private async getExistingSize(path: string): Promise<number> {
    try {
      const info = await stat(path);
      return info.isFile() ? info.size : 0;
    } catch {
      return 0;
    }
  }

  private async pruneObsoleteVersions(): Promise<void> {
    const folder = join(this.cacheRoot, this.manifest.id);
    for (const entry of await listFolder(folder)) {
      if (entry.isDirectory() && entry.name !== this.manifest.version) {
        await rm(join(folder, entry.name), { recursive: true, force: true });
      }
    }
  }

  /** Partial files remain when the host is ended during a download. */
  private async removePartialDownloads(): Promise<void> {
    const folder = this.getVersionDirectory();
    for (const entry of await listFolder(folder)) {
      if (entry.isFile() && entry.name.endsWith('.part')) await rm(join(folder, entry.name), { force: true });
    }
  }

  private getVersionDirectory(): string {
    return join(this.cacheRoot, this.manifest.id, this.manifest.version);
  }

  private getFilePath({ name }: OnDeviceModelFile): string {
    return join(this.getVersionDirectory(), name);
  }

  private createRemoteUrl({ objectKey }: OnDeviceModelFile): string {
    return new URL(objectKey, this.baseUrl.replace(/\/?$/, '/')).href;
  }

  private createLocalUrl({ name }: OnDeviceModelFile): string {
    const { id, version } = this.manifest;
    return `glimbra-local://model/${[id, version, name].map(encodeURIComponent).join('/')}`;
  }

  private emitProgress(file: OnDeviceModelFile, downloadedBytes: number, fileDownloadedBytes: number): void {
    const { id: modelId, version, totalBytes } = this.manifest;
    const { id: fileId, name: fileName, bytes: fileBytes } = file;
    const fileDetails = { modelId, version, fileId, fileName };
    this.emit('progress', { ...fileDetails, downloadedBytes, totalBytes, fileDownloadedBytes, fileBytes });
  }

  private assertKnownModel(modelId: string): void {
    if (modelId !== this.manifest.id) throw new Error(`Unknown model: ${modelId}`);
  }
}

async function readStamp(path: string): Promise<VerifiedFileStamp> {
  const { size, mtimeMs, ctimeMs } = await stat(path);
  return { size, mtimeMs, ctimeMs };
}

const isSameStamp = (a: VerifiedFileStamp, b: VerifiedFileStamp) =>
  a.size === b.size && a.mtimeMs === b.mtimeMs && a.ctimeMs === b.ctimeMs;

/** A folder that can't be read counts as empty: a failed clean-up must not make the download fail. */
const listFolder = (path: string): Promise<Dirent[]> => readdir(path, { withFileTypes: true }).catch(() => []);

/** A single `write` may write only a part of the bytes. */
async function writeWhole(output: FileHandle, bytes: Uint8Array, name: string): Promise<void> {
  for (let written = 0; written < bytes.length; ) {
    const { bytesWritten } = await output.write(bytes, written);
    if (bytesWritten === 0) throw new Error(`Failed to write ${name}`);
    written += bytesWritten;
  }
}
