import { captureAccount } from '@/client/account/account-scope';
import { selectMaterialInEditor } from '@/client/editor/editor-snapshot';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { McpToolResult } from '@/desktop/shared/mcp';
import { mergeProcessingOptions, readStyle } from '@/lib/generator/change-style';
import { generateIconPNG } from '@/lib/generator/compositor';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import { type VectorizeOptions, vectorizeImageBlob } from '@/lib/image-tools/vectorize';
import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { readNumber, type ToolArguments, toTextResult } from '../tool-results';
import { fetchAsDataUrl, resolveToolSourceImage, toolSnapshot } from './source-image';

export async function vectorizeLocal(args: ToolArguments): Promise<McpToolResult> {
  const { expectedNamespace } = captureAccount();
  const { processingOptions } = toolSnapshot(args);
  const given = isRecord(args.snapshot) ? readStyle(processingOptions) : normalizeProcessingOptions(processingOptions);
  const style = mergeProcessingOptions(given, args.processingOptions);
  const source = await fetchAsDataUrl(await resolveToolSourceImage(args));
  const renderSize = Math.round(readNumber(args.renderSize, 512, 16, 4096));
  const icon = await generateIconPNG(source, renderSize, style, 1, 'png', false);
  const options = readTracerOptions(args);
  const { svg, originalSize } = await vectorizeImageBlob(icon, options);
  const material =
    args.importAsMaterial === true
      ? await getDesktopBridge()?.materials.importBytes({
          expectedNamespace,
          data: new TextEncoder().encode(svg),
          fileName: nonEmptyText(args.suggestedName) ?? 'icon-vector.svg',
          mimeType: 'image/svg+xml',
        })
      : null;
  if (material && args.selectInEditor !== false) selectMaterialInEditor(material);
  return toTextResult({ svg, originalSize, renderSize, options, material: material ?? null });
}

/** Options of the tracer take precedence over the dialog's sliders, whose scales run in the opposite direction. */
function readTracerOptions(args: ToolArguments): VectorizeOptions {
  const pick = (name: string, min: number, max: number, slider: () => number) =>
    typeof args[name] === 'number' ? readNumber(args[name], min, min, max) : slider();
  const round = (name: string, fallback: number, min: number, max: number) =>
    Math.round(readNumber(args[name], fallback, min, max));
  const { mode } = args;
  return {
    colorPrecision: round('colorPrecision', 6, 1, 8),
    pathPrecision: round('pathPrecision', 6, 1, 8),
    maxIterations: round('maxIterations', 10, 1, 20),
    layerDifference: pick('layerDifference', 0, 128, () => 128 - readNumber(args.colorDetail, 112, 0, 128)),
    filterSpeckle: pick('filterSpeckle', 1, 128, () => 129 - readNumber(args.detailPreservation, 125, 1, 128)),
    cornerThreshold: pick('cornerThreshold', 1, 180, () => 181 - readNumber(args.cornerSharpness, 121, 1, 180)),
    lengthThreshold: pick('lengthThreshold', 0.1, 10, () => 10.5 - readNumber(args.curveSmoothness, 6.5, 0.5, 10)),
    spliceThreshold: pick('spliceThreshold', 1, 180, () => 181 - readNumber(args.curvePrecision, 136, 1, 180)),
    mode: mode === 'polygon' || mode === 'pixel' ? mode : 'spline',
    hierarchical: args.hierarchical === 'cutout' ? 'cutout' : 'stacked',
  };
}
