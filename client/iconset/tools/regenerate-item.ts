import { type IconSetSpec, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { toRefusal } from '../icon-set-response';
import { announceIconSetJob } from '../iconset-events';
import { loadIconSetSheets } from '../load-sheets';
import { orderReplacement } from '../order-in-turn';
import { orderSheet } from '../order-sheet';
import {
  getCellName,
  getIconSetCellMedia,
  getIconSetCollectionId,
  getSheetOffset,
  type IconSetSheet,
  isBaseSheet,
  isCellDeleted,
} from '../sheets';
import type { RunningTool, ToolArguments, ToolResult } from './context';
import { estimateIconSetCost, pickOutputFormat, requireIconSetBudget } from './estimate';
import { getDescription } from './revise';
import { toSpecName } from './set-spec';

/** Describes the sheet that replaces one icon, with the icon's format and animation unless `args` set others. */
export function createReplacementSpec(
  sheet: IconSetSheet,
  sheets: readonly IconSetSheet[],
  index: number,
  args: ToolArguments,
): IconSetSpec | undefined {
  const { iconSet } = sheet.generationMeta;
  const media = getIconSetCellMedia(sheets, sheet, index);
  const outputFormat = pickOutputFormat(args.model, args.outputFormat ?? media.outputFormat);
  const isSvg = outputFormat === 'svg';
  return parseIconSetSpec({
    version: 1,
    name: toSpecName(sheet),
    icons: [getCellName(sheet, index)],
    style: iconSet.style,
    appearance: iconSet.appearance,
    outputFormat,
    animation: isSvg ? undefined : (args.animation ?? media.animation),
    styleReferenceId: isSvg ? undefined : sheet.id,
    batch: {
      id: getIconSetCollectionId(sheet),
      offset: getSheetOffset(sheet) + index,
      total: iconSet.batch?.total ?? iconSet.icons.length,
    },
    replacement: { sourceId: sheet.id, index },
  });
}

/** Describes a sheet that replaces another one, with the same icons and the names given by the user. */
export function createSheetSpec(sheet: IconSetSheet, model: string): IconSetSpec | undefined {
  const { iconSet } = sheet.generationMeta;
  const batch = iconSet.batch ?? { id: getIconSetCollectionId(sheet), offset: 0, total: iconSet.icons.length };
  const outputFormat = pickOutputFormat(model, iconSet.outputFormat);
  const isSvg = outputFormat === 'svg';
  return parseIconSetSpec({ ...iconSet, batch, outputFormat, animation: isSvg ? undefined : iconSet.animation });
}

/** The order for a replacement, without its price and request id. */
export const describeReplacement = (sheet: IconSetSheet, iconSet: IconSetSpec | undefined, model: string) => ({
  iconSet,
  model,
  numImages: 1,
  prompt: getDescription(sheet),
  userDescription: sheet.generationMeta.userDescription,
});

export async function regenerateIcon(
  args: ToolArguments,
  sheet: IconSetSheet,
  { userId, signal }: RunningTool,
): Promise<ToolResult> {
  const { iconSet } = sheet.generationMeta;
  const index = Number.isInteger(args.index) ? Number(args.index) : -1;
  if (!isBaseSheet(sheet) || iconSet.icons[index] === undefined || isCellDeleted(sheet, index)) {
    throw new Error('Invalid original cell');
  }
  const sheets = await loadIconSetSheets(sheet, userId, signal);
  const spec = createReplacementSpec(sheet, sheets, index, args);
  if (!spec) throw new Error('Invalid icon output or animation options');
  const estimate = await estimateIconSetCost(args.model, spec, signal);
  if (args.action !== 'generate') return { status: 'estimate', ...estimate };

  const budget = requireIconSetBudget(args, estimate);
  signal.throwIfAborted();
  const order = { ...describeReplacement(sheet, spec, estimate.model), ...budget };
  const { response, body } = await orderReplacement(sheets, userId, signal, () => orderSheet(order, userId, signal));
  if (!response.ok) throw toRefusal(response, body);
  if (userId && typeof body.jobId === 'string') announceIconSetJob(body.jobId, userId);
  triggerRecentMaterialsUpdate();
  return { status: 'queued', ...estimate, ...body };
}
