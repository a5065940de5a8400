// Locates the worker's files: the three neural networks, which the host downloads first, and the inference engine.

import engineUrl from 'onnxruntime-web/ort-wasm-simd-threaded.jspi.wasm?url';
import { DEFAULT_MODEL_BASE_URL } from '@/config/deployment';
import { getDesktopBridge, toPageUrl } from '@/desktop/bridge/client.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopModelFileStatus, DesktopModelStatus } from '@/desktop/shared/models';
import type {
  BackgroundRemovalAssets,
  BackgroundRemovalModelFile,
  BackgroundRemovalProgress,
} from '@/lib/background-removal/messages';
import { BACKGROUND_REMOVAL_MODEL, type OnDeviceModelFile } from '@/lib/background-removal/model';
import { nonEmptyText } from '@/lib/utils/records';

export interface BackgroundRemovalOptions {
  readonly onProgress?: (progress: BackgroundRemovalProgress) => void;
  readonly signal?: AbortSignal;
}

/** Callers recognise it by the name "AbortError". */
export const createCancellation = () => new DOMException('Background removal was cancelled', 'AbortError');

export async function resolveBackgroundRemovalAssets(
  options: BackgroundRemovalOptions,
): Promise<BackgroundRemovalAssets> {
  if (options.signal?.aborted) throw createCancellation();
  const bridge = getDesktopBridge();
  const local = bridge && (await prepareLocalFiles(bridge, options));
  const locate = (file: OnDeviceModelFile) => (local ? findLocalFile(file, local) : findRemoteFile(file));
  const [depth, matting, refiner] = BACKGROUND_REMOVAL_MODEL.files;
  return {
    model: { depth: locate(depth), matting: locate(matting), refiner: locate(refiner) },
    wasmUrl: toAbsoluteUrl(engineUrl),
  };
}

/** Workers resolve relative URLs against their own, not the page's. */
const toAbsoluteUrl = (url: string) => new URL(url, location.href).href;

function findRemoteFile({ id, objectKey, bytes, sha256 }: OnDeviceModelFile): BackgroundRemovalModelFile {
  const base = getModelBaseUrl().replace(/\/?$/, '/');
  return { id, bytes, sha256, url: new URL(objectKey, toAbsoluteUrl(base)).href };
}

/** Pages without a host can be built with another base URL. The host has its own setting. */
function getModelBaseUrl(): string {
  const setting: unknown = import.meta.env.VITE_GLIMBRA_MODEL_BASE_URL;
  return nonEmptyText(setting) ?? DEFAULT_MODEL_BASE_URL;
}

function findLocalFile(
  { id, sha256 }: OnDeviceModelFile,
  files: readonly DesktopModelFileStatus[],
): BackgroundRemovalModelFile {
  const file = files.find((file) => file.id === id);
  if (!file) throw new Error('Background removal model is not ready');
  return { id, sha256, bytes: file.bytes, url: toAbsoluteUrl(toPageUrl(file.url)) };
}

async function prepareLocalFiles(
  { models }: DesktopBridge,
  { onProgress, signal }: BackgroundRemovalOptions,
): Promise<readonly DesktopModelFileStatus[]> {
  const unsubscribe = models.onProgress(({ modelId, fileName, downloadedBytes, totalBytes }) => {
    if (modelId !== BACKGROUND_REMOVAL_MODEL.id) return;
    const progress = totalBytes === 0 ? 0 : Math.round((100 * downloadedBytes) / totalBytes);
    onProgress?.({ phase: 'downloading', progress, detail: fileName });
  });
  try {
    const status = await untilCancelled(models.ensure(BACKGROUND_REMOVAL_MODEL.id), signal);
    if (status.state !== 'ready') throw new Error(status.error || 'Background removal model is not ready');
    return status.files;
  } finally {
    unsubscribe();
  }
}

/** Aborts only the wait: the host's download continues because the next attempt will need it. */
async function untilCancelled(
  download: Promise<DesktopModelStatus>,
  signal: AbortSignal | undefined,
): Promise<DesktopModelStatus> {
  if (!signal) return download;
  const settled = new AbortController();
  const cancelled = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(createCancellation()), { signal: settled.signal });
  });
  return Promise.race([download, cancelled]).finally(() => settled.abort());
}
