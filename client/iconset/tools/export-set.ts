import { toUserNamespace } from '@/desktop/shared/status';
import { toFileSafeName } from '@/lib/ai/display-names';
import { applyIconSetEdits, type IconSetCell, type IconSetCrop, type UnreadableIcon } from '@/lib/icon-set/crops';
import { exportIconSet } from '@/lib/icon-set/export/export-icon-set';
import { ICON_SET_EXPORTS, isIconSetExportFormat } from '@/lib/icon-set/export/formats';
import { type IconSetExportOptions, validateSetExportOptions } from '@/lib/icon-set/export/options';
import { saveFile } from '../../materials/save-file';
import { getIconSetGroupsKey, readIconSetGroups } from '../icon-set-groups';
import { loadIconSetSheets } from '../load-sheets';
import { readIconSetCrops } from '../read-crops';
import { getIconSetCollectionId, type IconSetSheet } from '../sheets';
import type { RunningTool, ToolArguments, ToolResult } from './context';
import { buildIconSetSpecFromSheets } from './set-spec';

/** Exports the set as an archive, which is saved where the user chooses, or returned to the caller. */
export async function exportSet(args: ToolArguments, sheet: IconSetSheet, tool: RunningTool): Promise<ToolResult> {
  const { userId, signal } = tool;
  const format = args.format ?? 'png';
  if (!isIconSetExportFormat(format)) throw new Error('Invalid export format');
  const sheets = await loadIconSetSheets(sheet, userId, signal);
  const spec = buildIconSetSpecFromSheets(sheet, sheets);
  const options: IconSetExportOptions = {
    ...readOptions(args),
    groups: readIconSetGroups(getIconSetGroupsKey(userId, getIconSetCollectionId(sheet)), spec.icons),
  };
  validateSetExportOptions(options);
  if (ICON_SET_EXPORTS[format].monochrome && spec.appearance !== 'monochrome') {
    throw new Error('Color iconsets cannot be exported as an iconfont');
  }
  let unreadable: readonly UnreadableIcon[] = [];
  const read = await readIconSetCrops(sheets, signal, {
    expectedNamespace: toUserNamespace(userId),
    onUnreadable: (icons) => {
      unreadable = applyIconSetEdits(icons, sheets);
    },
  });
  const { crops, unreadableIcons } = pickIcons(applyIconSetEdits(read, sheets), unreadable, args.indexes);
  const [first] = unreadableIcons;
  if (crops.length === 0 && first) throw new Error(`${first.name}: ${first.reason}`);
  const zip = await exportIconSet(spec, crops, format, signal, undefined, options);
  signal.throwIfAborted();
  const fileName = `${toFileSafeName(spec.name)}.zip`;
  const facts = {
    fileName,
    bytes: zip.size,
    iconCount: crops.length,
    ...(unreadableIcons.length > 0 && { unreadIcons: unreadableIcons.map(describeUnreadable) }),
  };
  if (args.download !== true) {
    return { ...facts, mimeType: 'application/zip', base64: await toBase64(zip) };
  }
  const filters = [{ name: 'ZIP', extensions: ['zip'] }];
  return { ...facts, downloaded: await saveFile(zip, { suggestedName: fileName, filters }) };
}

/** Invalid options are rejected by the check that follows. */
const readOptions = ({ size = 24, scales = [1, 2, 3], animatedFormat = 'apng' }: ToolArguments) =>
  ({ size, scales, animatedFormat }) as IconSetExportOptions;

function pickIcons(crops: readonly IconSetCrop[], unreadableIcons: readonly UnreadableIcon[], indexes: unknown) {
  if (indexes === undefined) return { crops, unreadableIcons };
  const known = new Set<unknown>([...crops, ...unreadableIcons].map(({ index }) => index));
  if (!Array.isArray(indexes) || !indexes.every((index: unknown) => known.has(index))) {
    throw new Error('Invalid selected icon indexes');
  }
  const isWanted = ({ index }: IconSetCell) => indexes.includes(index);
  return { crops: crops.filter(isWanted), unreadableIcons: unreadableIcons.filter(isWanted) };
}

/** Describes an icon that the archive lacks, or of which it has only an older image. */
const describeUnreadable = ({ index, name, reason, hasOlderImage }: UnreadableIcon) => ({
  index,
  name,
  reason,
  exported: hasOlderImage ? 'previous image' : 'not at all',
});

function toBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
