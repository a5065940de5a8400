/** Applies the edits of the basic edit dialog in one tool call. */
import { removeImageBackground } from '@/client/background-removal/remove-image-background';
import { selectMaterialInEditor } from '@/client/editor/editor-snapshot';
import { importBlobToDesktopMaterial } from '@/client/materials/import-material';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { ACCOUNT_CHANGED, type McpToolResult } from '@/desktop/shared/mcp';
import { BACKGROUND_REMOVAL_MODEL } from '@/lib/background-removal/model';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { applyBasicAdjustments } from '@/lib/image-tools/adjustments';
import { floodFillErase, lassoErase, rectangleErase } from '@/lib/image-tools/magic-eraser';
import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';
import { describeError, isConnectionLoss } from '@/lib/utils/describe-error';
import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { readNumber, type ToolArguments, toImageResult } from '../tool-results';
import { decodeImage, encodeImage } from './pixels';
import { fetchToolImageBlob, resolveToolSourceImage } from './source-image';

export async function editImageBasic(args: ToolArguments): Promise<McpToolResult> {
  if (args.removeBackground === true) await assertModelIsDownloaded();
  const account = await readAccount();
  let image = await decodeImage(await fetchToolImageBlob(await resolveToolSourceImage(args)));
  if (isRecord(args.crop)) image = cropImage(image, args.crop);
  if (args.removeBackground === true) image = await decodeImage(await removeImageBackground(await encodeImage(image)));
  const operations: readonly unknown[] = Array.isArray(args.eraserOperations) ? args.eraserOperations : [];
  for (const operation of operations) if (isRecord(operation)) image = toImageData(erase(image, operation));
  adjust(image, isRecord(args.adjustments) ? args.adjustments : {});
  const blob = await encodeImage(image);
  const { width, height } = image;
  if (args.saveAsMaterial !== true) return toImageResult(blob, { material: null, width, height });

  const syncToCloud = await canSyncEditedImageToCloud();
  if ((await readAccount()) !== account) throw new Error(ACCOUNT_CHANGED);
  const material = await importBlobToDesktopMaterial(blob, {
    fileName: nonEmptyText(args.suggestedName) ?? `edited-${Date.now()}.png`,
    mimeType: 'image/png',
    syncToCloud,
  });
  if (material && args.selectInEditor !== false) selectMaterialInEditor(material);
  return toImageResult(blob, { material, width, height });
}

/** Time for a download to fail if there is no connection. */
const MAX_DOWNLOAD_WAIT_MS = 15_000;
const OFFLINE =
  'Glimbra can’t download the background removal model because there is no connection to its server. Ask the user to check the internet connection.';

/** Starts a missing download. Throws unless it ends soon: it usually takes minutes, but a tool call may take only one. */
async function assertModelIsDownloaded(): Promise<void> {
  const models = getDesktopBridge()?.models;
  const status = await models?.getStatus(BACKGROUND_REMOVAL_MODEL.id);
  if (!models || !status || status.state === 'ready') return;
  const download = models.ensure(BACKGROUND_REMOVAL_MODEL.id).catch((error: unknown) => {
    const reason = `Glimbra can’t download the background removal model: ${describeError(error)}`;
    throw new Error(isConnectionLoss(error) ? OFFLINE : reason, { cause: error });
  });
  const timeout = new Promise<null>((resolve) => setTimeout(resolve, MAX_DOWNLOAD_WAIT_MS, null));
  if (await Promise.race([download, timeout])) return;
  const failure = status.error ? ` The last download failed: ${status.error}.` : '';
  throw new Error(
    `Glimbra is downloading the background removal model (${Math.round(status.totalBytes / 1e6)} MB). Try again in a minute.${failure}`,
  );
}

const readAccount = async () => (await getDesktopBridge()?.app.getStatus())?.auth.user?.id ?? null;

async function canSyncEditedImageToCloud(): Promise<boolean> {
  try {
    const status = await getDesktopBridge()?.app.getStatus();
    if (!isCloudSyncAllowed() || status?.auth.mode !== 'signed-in') return false;
    const response = await universalFetch('/api/subscription');
    const body: unknown = response.ok ? await response.json() : null;
    const subscription = isRecord(body) ? body.subscription : null;
    return isRecord(subscription) && typeof subscription.tier === 'number' && subscription.tier > 0;
  } catch {
    return false;
  }
}

function cropImage(image: ImageData, crop: ToolArguments): ImageData {
  const { width, height } = image;
  const isRelative = crop.unit === 'relative';
  const shorter = Math.min(width, height);
  const scale = (value: unknown, side: number, fallback = 0) =>
    Math.round(typeof value === 'number' && Number.isFinite(value) ? value * (isRelative ? side : 1) : fallback);
  const left = Math.min(width - 1, Math.max(0, scale(crop.x, width)));
  const top = Math.min(height - 1, Math.max(0, scale(crop.y, height)));
  const size = Math.max(1, Math.min(scale(crop.size, shorter, shorter), width - left, height - top));
  const cropped = new ImageData(size, size);
  for (let row = 0; row < size; row++) {
    const start = ((top + row) * width + left) * 4;
    cropped.data.set(image.data.subarray(start, start + size * 4), row * size * 4);
  }
  return cropped;
}

const TOLERANCES: ReadonlyMap<unknown, number> = new Map([
  ['low', 10],
  ['high', 64],
]);

function erase(image: PixelImage, operation: ToolArguments): PixelImage {
  const { width, height } = image;
  const isRelative = operation.unit === 'relative';
  const x = (value: unknown) => readNumber(value, 0) * (isRelative ? width : 1);
  const y = (value: unknown) => readNumber(value, 0) * (isRelative ? height : 1);
  const feather = Math.round(readNumber(operation.featherRadius, 2, 0, 10));
  switch (operation.type) {
    case 'floodFill':
    case 'wand': {
      const level = TOLERANCES.get(operation.toleranceLevel) ?? 32;
      const tolerance = Math.round(readNumber(operation.tolerance, level, 0, 255));
      const startX = Math.min(width - 1, Math.max(0, Math.round(x(operation.x))));
      const startY = Math.min(height - 1, Math.max(0, Math.round(y(operation.y))));
      return floodFillErase(image, startX, startY, tolerance, operation.antiAlias === false ? 0 : feather);
    }
    case 'rectangle':
      return rectangleErase(image, x(operation.x1), y(operation.y1), x(operation.x2), y(operation.y2), feather);
    case 'lasso': {
      const points = (Array.isArray(operation.points) ? operation.points : []).filter(isRecord);
      if (points.length < 3) return image;
      return lassoErase(
        image,
        points.map((point) => ({ x: x(point.x), y: y(point.y) })),
        feather,
      );
    }
    default:
      return image;
  }
}

const toImageData = ({ data, width, height }: PixelImage): ImageData =>
  new ImageData(new Uint8ClampedArray(data), width, height);

function adjust({ data }: ImageData, { brightness, contrast, saturation }: ToolArguments): void {
  applyBasicAdjustments(data, {
    brightness: readNumber(brightness, 100, 0, 200),
    contrast: readNumber(contrast, 100, 0, 200),
    saturation: readNumber(saturation, 100, 0, 200),
  });
}
