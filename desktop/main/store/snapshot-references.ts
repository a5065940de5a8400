import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { toMaterialUrl } from '@/lib/materials/material-url';

export function replaceSnapshotMaterial(
  snapshot: DesktopEditorSnapshot,
  from: string,
  to: string,
): DesktopEditorSnapshot {
  const replace = (id: string | null) => (id === from ? to : id);
  const url = snapshot.currentSourceImageUrl;
  return {
    ...snapshot,
    currentSourceImageUrl: url === toMaterialUrl(from) ? toMaterialUrl(to) : url,
    currentSourceImageId: replace(snapshot.currentSourceImageId),
    currentAiImageId: replace(snapshot.currentAiImageId),
  };
}
