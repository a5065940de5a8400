import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { toMaterialAddress } from '@/lib/materials/material-address';

export function replaceSnapshotMaterial(
  snapshot: DesktopEditorSnapshot,
  from: string,
  to: string,
): DesktopEditorSnapshot {
  const replace = (id: string | null) => (id === from ? to : id);
  const url = snapshot.currentSourceImageUrl;
  return {
    ...snapshot,
    currentSourceImageUrl: url === toMaterialAddress(from) ? toMaterialAddress(to) : url,
    currentSourceImageId: replace(snapshot.currentSourceImageId),
    currentAiImageId: replace(snapshot.currentAiImageId),
  };
}
