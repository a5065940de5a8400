import { isCurrentModelId } from '../ai/retired-models';
import { isRecraftSvgModel } from '../ai/svg-models';
import { DEFAULT_ICON_SET_MODEL, DEFAULT_ICON_SET_SVG_MODEL, type IconSetOutputFormat } from './icon-set-spec';

const RASTER_MODEL = /^gpt-image-2\.6-(flare|sunburst)(-(low|medium|high|xhigh|max))?$/;

/** Whether the model can draw a sheet of icons in a consistent style. */
export function isIconSetModel(modelId: unknown): modelId is string {
  return (
    typeof modelId === 'string' &&
    isCurrentModelId(modelId) &&
    (isRecraftSvgModel(modelId) || RASTER_MODEL.test(modelId))
  );
}

/** Returns the requested model if it is available for the format, else the format's default, else any suitable one. */
export function pickIconSetModel(
  availableIds: readonly string[],
  outputFormat: IconSetOutputFormat | undefined,
  wantedId?: string | null,
): string | undefined {
  const isSvg = outputFormat === 'svg';
  const fitting = availableIds.filter((id) => isIconSetModel(id) && isRecraftSvgModel(id) === isSvg);
  const preferred = [wantedId, isSvg ? DEFAULT_ICON_SET_SVG_MODEL : DEFAULT_ICON_SET_MODEL];
  return preferred.find((id) => typeof id === 'string' && fitting.includes(id)) ?? fitting[0];
}
