import { captureEditorSnapshot } from '@/client/editor/editor-snapshot';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { readStyle } from '@/lib/generator/change-style';
import { isUsableSize } from '@/lib/generator/preset-support/export-metadata';
import { isRecord } from '@/lib/utils/records';
import type { CustomSizes } from '@/stores/editor';
import type { ToolArguments } from '../tool-results';

const isText = (value: unknown): value is string => typeof value === 'string';

/** Returns the editor's state, with the values of the agent's `snapshot` replacing its own. */
export function webToolSnapshot({ snapshot }: ToolArguments): DesktopEditorSnapshot {
  const current = captureEditorSnapshot();
  if (!isRecord(snapshot)) return current;
  const { processingOptions, selectedPresets, selectedSizes, currentSourceImageUrl: url } = snapshot;
  const readId = (name: 'currentSourceImageId' | 'currentAiImageId') => {
    const id = snapshot[name];
    return id === null || isText(id) ? id || null : current[name];
  };
  return {
    processingOptions: isRecord(processingOptions) ? readStyle(processingOptions) : current.processingOptions,
    selectedPresets: Array.isArray(selectedPresets) ? selectedPresets.filter(isText) : current.selectedPresets,
    selectedSizes: isRecord(selectedSizes) ? readLists(selectedSizes) : current.selectedSizes,
    customSizes: normalizeWebCustomSizes(snapshot.customSizes) ?? current.customSizes,
    currentSourceImageUrl: isText(url) ? url : current.currentSourceImageUrl,
    currentSourceImageId: readId('currentSourceImageId'),
    currentAiImageId: readId('currentAiImageId'),
  };
}

const readLists = (lists: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(
    Object.entries(lists).flatMap(([name, items]) => (Array.isArray(items) ? [[name, items.filter(isText)]] : [])),
  );

export function normalizeWebCustomSizes(value: unknown): CustomSizes | undefined {
  if (!isRecord(value)) return undefined;
  return Object.fromEntries(
    Object.entries(value).flatMap(([preset, sizes]) =>
      Array.isArray(sizes) ? [[preset, sizes.filter(isRecord).map(toSize).filter(isUsableSize)]] : [],
    ),
  );
}

const toSize = ({ name, width, height }: Readonly<Record<string, unknown>>) => ({
  name: isText(name) ? name : '',
  width: Number(width),
  height: Number(height),
});
