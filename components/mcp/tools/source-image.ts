import { captureEditorSnapshot } from '@/client/editor/editor-snapshot';
import { isServiceUrl, loadImage } from '@/client/materials/fetch-image';
import { findMaterial } from '@/client/materials/find-material';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { isConnectionLoss } from '@/lib/utils/describe-error';
import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { useEditorStore } from '@/stores/editor';
import { type ToolArguments, toDataUrl } from '../tool-results';

/** A snapshot given by the agent is used as it is, even if incomplete. */
export const toolSnapshot = ({ snapshot }: ToolArguments): Partial<DesktopEditorSnapshot> =>
  isRecord(snapshot) ? snapshot : captureEditorSnapshot();

export async function resolveToolSourceImage(args: ToolArguments): Promise<string> {
  const url = nonEmptyText(args.sourceImageUrl);
  if (url) return url;
  const materialId = nonEmptyText(args.materialId);
  if (materialId) {
    const material = await findMaterial(materialId);
    if (!material) throw new Error('Material not found');
    return material.assetUrl;
  }
  const current = toolSnapshot(args).currentSourceImageUrl;
  if (!current) throw new Error('No source image is selected.');
  return current;
}

export const fetchToolImageBlob = (url: string): Promise<Blob> =>
  loadImage(url).catch((error: unknown) => {
    // Blob and file URLs fail like a lost connection, which agents would take for one to the service.
    throw isServiceUrl(url) || !isConnectionLoss(error) ? error : new Error(UNREADABLE_URL, { cause: error });
  });

const UNREADABLE_URL =
  'The image can’t be loaded from its URL. To use a file, import it with glimbra_material_import first.';

export const fetchAsDataUrl = async (url: string): Promise<string> =>
  url.startsWith('data:') ? url : toDataUrl(await fetchToolImageBlob(url));

/** Reads the image that is open in the editor, even when only this page has access to it. */
export async function resolveCurrentSourceDataUrl(): Promise<string> {
  const { uploadedImages, currentImageIndex, currentSourceImageUrl } = useEditorStore.getState();
  const image = uploadedImages[currentImageIndex];
  if (image?.file) return toDataUrl(image.file);
  const url = currentSourceImageUrl || image?.sourceUrl || image?.preview;
  if (!url) throw new Error('No image is currently open in the editor.');
  return fetchAsDataUrl(url);
}
