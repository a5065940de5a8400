/** An export as the cloud account lists it. */
import { isRecord, nonEmptyTextOrNull, toNumber, toText } from '@/lib/utils/records';
import { normalizeTimestampMs } from '../materials/cloud-records';
import { type CloudHistoryRecord, parseCloudHistoryEntry } from '../sync/read-cloud-records';

/** The image that an export was made from, as described in its entry. */
export interface CloudHistoryImage {
  readonly id: string;
  readonly imageUrl: string;
  readonly displayName: string | null;
  /** Set for uploaded images. */
  readonly filename: string | null;
  /** Set for AI images. */
  readonly prompt: string | null;
}

export interface ListedCloudHistory extends CloudHistoryRecord {
  /** Milliseconds since 1970. The time of loading when the entry has no readable time. */
  readonly createdAt: number;
  /** Null once the image has been deleted. */
  readonly sourceImage: CloudHistoryImage | null;
  readonly aiImage: CloudHistoryImage | null;
  readonly iconCount: number;
  readonly processingOptionsVersion: string;
  readonly exportOptionsVersion: string;
}

const toHistoryTimestamp = (time: unknown): number => normalizeTimestampMs(time) ?? Date.now();

export function parseListedHistory(value: unknown): ListedCloudHistory | null {
  const entry = parseCloudHistoryEntry(value);
  if (!entry || !isRecord(value)) return null;
  return {
    ...entry,
    createdAt: toHistoryTimestamp(value.createdAt),
    sourceImage: parseImage(value.sourceImage),
    aiImage: parseImage(value.aiImage),
    iconCount: toNumber(value.iconCount),
    processingOptionsVersion: toText(value.processingOptionsVersion),
    exportOptionsVersion: toText(value.exportOptionsVersion),
  };
}

/** The details of an export, under the names that `HistoryGenerationRecord` gives them. */
export function describeCloudExport(entry: ListedCloudHistory) {
  const { selectedPresets, selectedSizes, customSizes, processingOptions, sourceImageId, aiGeneratedImageId } = entry;
  return {
    selectedPresets,
    selectedSizes,
    customSizes,
    processingOptions,
    generatedIconsCount: entry.iconCount,
    sourceImageId,
    aiGeneratedImageId,
  };
}

function parseImage(value: unknown): CloudHistoryImage | null {
  if (!isRecord(value) || typeof value.id !== 'string' || typeof value.imageUrl !== 'string') return null;
  return {
    id: value.id,
    imageUrl: value.imageUrl,
    displayName: nonEmptyTextOrNull(value.displayName),
    filename: nonEmptyTextOrNull(value.filename),
    prompt: nonEmptyTextOrNull(value.prompt),
  };
}
