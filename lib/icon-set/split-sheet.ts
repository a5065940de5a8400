import { describeIcon, type IconSetCrop } from './crops';
import type { IconSetSpec } from './icon-set-spec';
import { rasterizeIconSvg } from './rasterize-svg';
import { sanitizeIconSvg } from './sanitize-svg';
import { iconWorkers } from './worker';

const VECTOR_SIDE = 1024;

/** The icons of one sheet, numbered from 0. */
export async function splitIconSetSheet(sheet: Blob, spec: IconSetSpec, signal?: AbortSignal): Promise<IconSetCrop[]> {
  if (spec.animation || spec.outputFormat !== 'svg') return iconWorkers.run({ task: 'cut', sheet, spec }, signal);
  const svg = await sanitizeIconSvg(await sheet.text());
  const png = await rasterizeIconSvg(svg, VECTOR_SIDE, signal);
  return [{ ...describeIcon(spec, 0), size: VECTOR_SIDE, png, svg, nativeSvg: true }];
}
