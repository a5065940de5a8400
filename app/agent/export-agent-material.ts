/** Creates the icon pack that the agent has chosen, in the style of its preview, and saves it. */
import { saveBlobWithDesktopDialog } from '@/client/materials/save-file';
import type { AgentPreviewState } from '@/lib/agent/preview-state';
import { agentPreviewStateToProcessingOptions } from '@/lib/agent/preview-style';
import type { AgentMaterialImage } from '@/lib/agent/records';
import { loadRenderSource } from '@/lib/generator/load-image';
import { createDesktopIconPackZip } from '@/lib/generator/pack';
import { getAllPresets, type PlatformPreset } from '@/lib/generator/presets';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { downloadFile } from '@/lib/generator/project-file/pickers';

export interface AgentExportResult {
  readonly status: 'downloaded' | 'cancelled';
  /** False when the user closed the dialog without saving. */
  readonly downloaded: boolean;
  readonly fileName: string;
  readonly bytes: number;
  readonly platform: string;
  readonly imageId: string;
  /** Warns the agent of flaws in the icons. */
  readonly message?: string;
}

/** Always exports the platform's whole pack. Throws when the pack doesn't include `format`. */
export async function exportAgentMaterial(
  image: AgentMaterialImage,
  platform: string,
  format: string | undefined,
  previewState: AgentPreviewState,
  signal?: AbortSignal,
): Promise<AgentExportResult> {
  signal?.throwIfAborted();
  const presets = getAllPresets();
  const preset = presets.find(({ name }) => name === platform);
  if (!preset) throw new Error('Unsupported export platform');
  checkFormat(preset, format);

  const sourceImageDataUrl = await loadRenderSource(image.imageUrl);
  signal?.throwIfAborted();
  const { blob, message } = await createDesktopIconPackZip({
    presets,
    sourceImageDataUrl,
    selectedPresets: [platform],
    selectedSizes: {},
    customSizes: {},
    processingOptions: toExportStyle(previewState),
  });
  signal?.throwIfAborted();

  const fileName = `glimbra-${platform}.zip`;
  const isSaved = await saveBlobWithDesktopDialog(blob, {
    suggestedName: fileName,
    filters: [{ name: 'ZIP', extensions: ['zip'] }],
  });
  if (isSaved === null) {
    signal?.throwIfAborted();
    downloadFile(blob, fileName);
  }
  const downloaded = isSaved !== false;
  return {
    status: downloaded ? 'downloaded' : 'cancelled',
    downloaded,
    fileName,
    bytes: blob.size,
    platform,
    imageId: image.aiImageId,
    ...(message && { message }),
  };
}

function checkFormat({ name, bundledOutputs = [] }: PlatformPreset, format: string | undefined): void {
  if (format === undefined || format === 'png') return;
  if (format !== 'ico' && format !== 'icns') {
    throw new Error('Platform packs support PNG, ICO and ICNS. Use vectorize_image for SVG artwork.');
  }
  if (!bundledOutputs.some((bundle) => bundle.format === format)) {
    throw new Error(`The ${name} preset does not include ${format.toUpperCase()} files`);
  }
}

function toExportStyle(previewState: AgentPreviewState): ProcessingOptions {
  const options = agentPreviewStateToProcessingOptions(previewState);
  return {
    ...options,
    exportOptions: { ...options.exportOptions, formats: ['png'], scales: [1], pngQuantize: false },
  };
}
