import type { HistoryGenerationRecord } from '@/client/history/history-record';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';

export function desktopHistoryToRecord(entry: DesktopHistoryEntry): HistoryGenerationRecord {
  const { id, remoteId, exportId, createdAt, updatedAt, snapshot } = entry;
  return {
    desktopId: id,
    desktopRemoteId: remoteId,
    exportId: exportId || remoteId || id,
    timestamp: remoteId ? createdAt : updatedAt || createdAt,
    imageName: entry.displayName || 'Desktop export',
    previewImage: entry.previewImage,
    imagePreview: snapshot.currentSourceImageUrl ?? '',
    selectedPresets: snapshot.selectedPresets,
    selectedSizes: snapshot.selectedSizes,
    customSizes: snapshot.customSizes,
    processingOptions: snapshot.processingOptions,
    generatedIconsCount: 0,
    sourceImageId: snapshot.currentSourceImageId,
    aiGeneratedImageId: snapshot.currentAiImageId,
  };
}
