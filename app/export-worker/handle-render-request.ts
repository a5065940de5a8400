import type {
  ExportWorkerFileRequest,
  ExportWorkerIconPackRequest,
  ExportWorkerRequest,
  ExportWorkerResult,
} from '@/desktop/shared/export-worker';
import { generateIconPNG, generatePreviewBlob } from '@/lib/generator/compositor';
import { loadRenderSource } from '@/lib/generator/load-image';
import { createDesktopIconPackZip } from '@/lib/generator/pack';
import { normalizeProcessingOptions, type ProcessingOptions } from '@/lib/generator/processing-options';
import { drawInFrame } from '@/lib/utils/image/draw-in-frame';

const DEFAULT_SIZE = 1024;

/** The request may come from a program outside the application, so it may be incomplete. */
export async function handleRenderRequest(request: ExportWorkerRequest): Promise<ExportWorkerResult> {
  if (request.kind === 'drawing') return drawFile(request);
  const source = await loadRenderSource(request.sourceImageDataUrl);
  const style = normalizeProcessingOptions(request.processingOptions);
  switch (request.kind) {
    case 'preview':
      return toResult(await generatePreviewBlob(source, request.size ?? DEFAULT_SIZE, style, false));
    case 'png':
      return toResult(await generateIconPNG(source, request.size ?? DEFAULT_SIZE, style, 1, 'png', false));
    default:
      return renderIconPack(source, style, request);
  }
}

async function drawFile({ file, mimeType, fileName, side }: ExportWorkerFileRequest): Promise<ExportWorkerResult> {
  const source = new Blob([new Uint8Array(file)], { type: mimeType });
  const { width, height, images } = await drawInFrame(source, [side], fileName);
  return { ...(await toResult(new Blob([...images], { type: images[0]?.type }))), size: { width, height } };
}

async function renderIconPack(
  source: string,
  processingOptions: ProcessingOptions,
  { presets, selectedPresets, selectedSizes, customSizes, pathOptions, filterContext }: ExportWorkerIconPackRequest,
): Promise<ExportWorkerResult> {
  if (!presets || !selectedPresets || !selectedSizes || !customSizes) {
    throw new Error('Icon pack export requires presets, selectedPresets, selectedSizes, and customSizes');
  }
  const { blob, filtering, message } = await createDesktopIconPackZip({
    presets,
    sourceImageDataUrl: source,
    selectedPresets,
    selectedSizes: Object.fromEntries(Object.entries(selectedSizes).map(([preset, names]) => [preset, new Set(names)])),
    customSizes,
    processingOptions,
    pathOptions,
    filterContext,
  });
  return { ...(await toResult(blob)), filtering, message };
}

const toResult = async (file: Blob): Promise<ExportWorkerResult> => ({
  data: new Uint8Array(await file.arrayBuffer()),
  mimeType: file.type,
});
