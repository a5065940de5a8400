/** Saves files through the host's dialog: true when saved, false when the user cancelled, null without a host. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopSaveBinaryRequest } from '@/desktop/shared/files';
import { downloadFile } from '@/lib/generator/project-file/pickers';
import { fetchImage } from './fetch-image';

export type DesktopSaveOptions = Pick<DesktopSaveBinaryRequest, 'suggestedName' | 'filters'>;

/** Saves where the user chooses, or without a host as a browser download. False when the user cancelled. */
export async function saveFile(
  blob: Blob,
  { suggestedName, filters }: DesktopSaveOptions & { readonly suggestedName: string },
): Promise<boolean> {
  const isSaved = await saveBlobWithDesktopDialog(blob, { suggestedName, filters });
  if (isSaved === null) downloadFile(blob, suggestedName);
  return isSaved ?? true;
}

export async function saveBlobWithDesktopDialog(blob: Blob, options: DesktopSaveOptions): Promise<boolean | null> {
  const bridge = getDesktopBridge();
  if (!bridge) return null;
  const { suggestedName, filters } = options;
  const data = new Uint8Array(await blob.arrayBuffer());
  const { canceled } = await bridge.files.saveBinary({ data, suggestedName, filters });
  return !canceled;
}

export function saveTextWithDesktopDialog(
  text: string,
  mimeType: string,
  options: DesktopSaveOptions,
): Promise<boolean | null> {
  return saveBlobWithDesktopDialog(new Blob([text], { type: mimeType }), options);
}

export async function saveUrlWithDesktopDialog(url: string, options: DesktopSaveOptions): Promise<boolean | null> {
  if (!getDesktopBridge()) return null;
  const response = await fetchImage(url);
  if (!response.ok) throw new Error(`Failed to fetch file for Desktop save: HTTP ${response.status}`);
  return saveBlobWithDesktopDialog(await response.blob(), options);
}
