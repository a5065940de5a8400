// Checks the contents of project files, which can come from other versions, other programs or a text editor.
import type { ExportSelection } from '@/desktop/shared/editor-records';
import { MAX_IMAGE_NAME_LENGTH } from '@/lib/materials/image-name';
import { isRecord } from '@/lib/utils/records';
import { isOutputPath } from '../preset-support/export-metadata';
import type { PresetSize } from '../presets/types';
import { normalizeProcessingOptions } from '../processing-options';
import { isTooLarge } from '../style-limits';
import type { ProjectFileData, ProjectFileMeta } from './types';

export const PROJECT_FILE_VERSION = '1.0';

const isText = (value: unknown): value is string => typeof value === 'string';
const isNumber = (value: unknown): value is number => typeof value === 'number';

export function normalizeMeta(value: unknown): ProjectFileMeta {
  const { version, createdAt, imageName, imageWidth, imageHeight, imageHash } = isRecord(value) ? value : {};
  return {
    version: isText(version) ? version : PROJECT_FILE_VERSION,
    createdAt: isNumber(createdAt) ? createdAt : Date.now(),
    imageName: isText(imageName) && imageName.trim() ? imageName.slice(0, MAX_IMAGE_NAME_LENGTH) : 'untitled-image',
    ...(isNumber(imageWidth) && { imageWidth }),
    ...(isNumber(imageHeight) && { imageHeight }),
    ...(isText(imageHash) && { imageHash }),
  };
}

export function normalizeData(value: unknown): ProjectFileData {
  const data = isRecord(value) ? value : {};
  // Any other URL would make the application contact a foreign server when the file is opened.
  if (!isText(data.imageDataUrl) || !/^data:/i.test(data.imageDataUrl)) {
    throw new Error('Invalid file: image data missing');
  }
  return {
    processingOptions: normalizeProcessingOptions(isRecord(data.processingOptions) ? data.processingOptions : null),
    ...normalizeExportSelection(data),
    imageDataUrl: data.imageDataUrl,
  };
}

/** Parses the contents of a project file. */
export function readData(text: string): ProjectFileData {
  const data = normalizeData(JSON.parse(text));
  const { imageDataUrl: _, ...settings } = data;
  if (isTooLarge(settings)) throw new Error('Invalid file: too many settings');
  return data;
}

export function normalizeExportSelection(
  data: { readonly [Name in keyof ExportSelection]?: unknown },
): ExportSelection {
  return {
    selectedPresets: Array.isArray(data.selectedPresets) ? data.selectedPresets.filter(isText) : [],
    selectedSizes: normalizeSelectedSizes(data.selectedSizes),
    customSizes: normalizeCustomSizes(data.customSizes),
  };
}

const normalizeSelectedSizes = (value: unknown): ExportSelection['selectedSizes'] => keepLists(value, isText);

const normalizeCustomSizes = (value: unknown): ExportSelection['customSizes'] => keepLists(value, isPresetSize);

function keepLists<Item>(
  value: unknown,
  isItem: (item: unknown) => item is Item,
): Readonly<Record<string, readonly Item[]>> {
  return Object.fromEntries(
    Object.entries(isRecord(value) ? value : {}).flatMap(([preset, list]) =>
      Array.isArray(list) ? [[preset, list.filter(isItem)]] : [],
    ),
  );
}

const isPresetSize = (value: unknown): value is PresetSize =>
  isRecord(value) && isText(value.name) && isOutputPath(value.name) && isNumber(value.width) && isNumber(value.height);
