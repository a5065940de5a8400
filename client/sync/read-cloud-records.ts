/** Parses the materials and exports in the service's lists. */

import type { ExportSelection } from '@/desktop/shared/editor-records';
import type { CloudMaterialKind, GenerationMeta, MaterialDetails } from '@/desktop/shared/materials';
import { normalizeGenerationMeta } from '@/lib/ai/stored-generation-meta';
import { normalizeProcessingOptions, type ProcessingOptions } from '@/lib/generator/processing-options';
import { normalizeExportSelection } from '@/lib/generator/project-file/normalize';
import { isCloudKind } from '@/lib/materials/kinds';
import { isNonEmptyText, isRecord, nonEmptyTextOrNull, numberOrNull } from '@/lib/utils/records';
import { normalizeTimestampMs, pickMaterialDetails } from '../materials/cloud-records';

export interface CloudMaterialRecord {
  readonly id: string;
  readonly type: CloudMaterialKind;
  readonly imageUrl: string;
  readonly displayName: string | null;
  readonly filename: string | null;
  readonly prompt: string | null;
  readonly mimeType: string | null;
  readonly width: number | null;
  readonly height: number | null;
  readonly createdAt: number | null;
  readonly lastUsedAt: number | null;
  readonly generationMeta: GenerationMeta | null;
  readonly details: MaterialDetails;
}

export interface CloudHistoryRecord extends ExportSelection {
  readonly id: string;
  readonly exportId: string | null;
  readonly displayName: string | null;
  readonly previewImage: string | null;
  readonly createdAt: number | null;
  readonly processingOptions: ProcessingOptions;
  /** False for older entries, which don't include the exported sizes. */
  readonly hasSizes: boolean;
  readonly sourceImageId: string | null;
  readonly aiGeneratedImageId: string | null;
  /** False once the image was deleted from the cloud. */
  readonly hasImage: boolean;
}

/** Returns null when the image's id, kind or URL is missing. */
export function parseCloudMaterial(value: unknown): CloudMaterialRecord | null {
  if (!isRecord(value)) return null;
  const { id, type, imageUrl } = value;
  if (!isNonEmptyText(id) || !isNonEmptyText(imageUrl) || !isCloudKind(type)) return null;
  return {
    id,
    type,
    imageUrl,
    displayName: nonEmptyTextOrNull(value.displayName),
    filename: nonEmptyTextOrNull(value.filename),
    prompt: nonEmptyTextOrNull(value.prompt),
    mimeType: nonEmptyTextOrNull(value.mimeType),
    width: numberOrNull(value.width),
    height: numberOrNull(value.height),
    createdAt: normalizeTimestampMs(value.createdAt),
    lastUsedAt: normalizeTimestampMs(value.lastUsedAt),
    generationMeta: normalizeGenerationMeta(value.generationMeta),
    details: pickMaterialDetails(value),
  };
}

export function parseCloudHistoryEntry(value: unknown): CloudHistoryRecord | null {
  if (!isRecord(value) || !isNonEmptyText(value.id)) return null;
  const { processingOptions, presets, selectedSizes, customSizes } = value;
  return {
    id: value.id,
    exportId: nonEmptyTextOrNull(value.exportId),
    displayName: nonEmptyTextOrNull(value.displayName),
    previewImage: nonEmptyTextOrNull(value.previewImage),
    createdAt: normalizeTimestampMs(value.createdAt),
    processingOptions: normalizeProcessingOptions(isRecord(processingOptions) ? processingOptions : null),
    ...normalizeExportSelection({ selectedPresets: presets, selectedSizes, customSizes }),
    hasSizes: Boolean(selectedSizes || customSizes),
    sourceImageId: nonEmptyTextOrNull(value.sourceImageId),
    aiGeneratedImageId: nonEmptyTextOrNull(value.aiGeneratedImageId),
    hasImage: isRecord(value.sourceImage) || isRecord(value.aiImage),
  };
}
