/** Merges the layers of a segmented image into one image. */

import { captureAccount } from '@/client/account/account-scope';
import { selectMaterialInEditor } from '@/client/editor/editor-snapshot';
import { importRemoteUrlToDesktopMaterial } from '@/client/materials/import-material';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { McpToolResult } from '@/desktop/shared/mcp';
import { createContext } from '@/lib/image-tools/context';
import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { readFields, readRefusal } from '@/lib/utils/refusal';
import { type ToolArguments, toImageResult } from '../tool-results';
import { fetchToolImageBlob } from './source-image';

interface Composite {
  readonly blob: Blob;
  readonly set: unknown;
  readonly layerIds: readonly string[];
  readonly width: number;
  readonly height: number;
}

async function readBody(response: Response, failure: string): Promise<Readonly<Record<string, unknown>>> {
  const body = await readFields(response);
  if (!response.ok) throw new Error(readRefusal(body) ?? failure);
  return body;
}

const toTexts = (value: unknown): readonly string[] | null =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : null;

async function compositeSegmentLayers(args: ToolArguments): Promise<Composite> {
  const setId = nonEmptyText(args.setId);
  if (!setId) throw new Error('setId is required');
  const response = await universalFetch(`/api/ai/segment-set?setId=${encodeURIComponent(setId)}`);
  const body = await readBody(response, 'Failed to fetch segmentation set');
  const layers = orderLayers(Array.isArray(body.layers) ? body.layers.filter(isRecord) : [], args);
  if (layers.length === 0) throw new Error('No visible or selected layers to composite');
  const images: ImageBitmap[] = [];
  try {
    for (const { id, imageUrl } of layers) {
      const url = nonEmptyText(imageUrl);
      if (!url) throw new Error(`Layer ${id} has no imageUrl`);
      images.push(await createImageBitmap(await fetchToolImageBlob(url)));
    }
    const { width = 1, height = 1 } = images[0] ?? {};
    const context = createContext(width, height);
    for (const image of images) context.drawImage(image, 0, 0, width, height);
    const blob = await context.canvas.convertToBlob({ type: 'image/png' }).catch((error: unknown) => {
      throw new Error('Failed to encode composite PNG', { cause: error });
    });
    return { blob, set: body.set, layerIds: layers.map(({ id }) => String(id)), width, height };
  } finally {
    for (const image of images) image.close();
  }
}

/** Sorted from bottom to top. Hidden layers are included only when `layerIds` contains them. */
function orderLayers(layers: readonly ToolArguments[], args: ToolArguments): readonly ToolArguments[] {
  const requestedIds = toTexts(args.layerIds);
  const order = toTexts(args.orderedLayerIds) ?? [];
  const chosen = layers.filter(({ id, isDeleted }) =>
    requestedIds ? requestedIds.includes(String(id)) : isDeleted !== true,
  );
  const getPosition = ({ id }: ToolArguments) => {
    const index = order.indexOf(String(id));
    return index < 0 ? order.length : index;
  };
  const getDisplayOrder = ({ displayOrder }: ToolArguments) => (typeof displayOrder === 'number' ? displayOrder : 0);
  return chosen.toSorted(
    (a, b) =>
      getPosition(a) - getPosition(b) || (getPosition(a) < order.length ? 0 : getDisplayOrder(a) - getDisplayOrder(b)),
  );
}

export async function renderSegmentComposite(args: ToolArguments): Promise<McpToolResult> {
  const { blob, ...details } = await compositeSegmentLayers(args);
  return toImageResult(blob, details);
}

export async function saveSegmentComposite(args: ToolArguments): Promise<McpToolResult> {
  const { expectedNamespace } = captureAccount();
  const { blob, set: _, ...details } = await compositeSegmentLayers(args);
  const body = new FormData();
  body.set('image', blob, `composite-${Date.now()}.png`);
  body.set('setId', String(args.setId));
  body.set('layerIds', JSON.stringify(details.layerIds));
  const displayName = nonEmptyText(args.displayName);
  if (displayName) body.set('displayName', displayName);
  const response = await universalFetch('/api/ai/segment-composite', { method: 'POST', body, expectedNamespace });
  const saved = await readBody(response, 'Failed to save composite');
  const imageId = nonEmptyText(saved.imageId);
  const imageUrl = nonEmptyText(saved.imageUrl);
  const name = nonEmptyText(saved.displayName);
  const material =
    imageId && imageUrl
      ? await importRemoteUrlToDesktopMaterial({
          expectedNamespace,
          remoteId: imageId,
          remoteKind: 'ai',
          remoteUrl: imageUrl,
          fileName: `${name ?? 'segment-composite'}.png`,
          displayName: name ?? null,
          createdAt: Date.now(),
        })
      : null;
  const editor = material && args.selectInEditor !== false ? selectMaterialInEditor(material) : null;
  // The host replaces the URL with the whole image, which an agent that wants a file would have to read.
  const { imageUrl: _url, ...summary } = saved;
  const answer = nonEmptyText(args.outputPath) ? summary : saved;
  return toImageResult(blob, { saved: answer, material, selected: editor !== null, editor, ...details });
}
