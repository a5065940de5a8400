import { useEffect } from 'react';
import type { AgentMaterialImage } from '@/lib/agent/records';
import { useAgentStore, useCurrentAgentIteration } from '@/stores/agent';

export function useSelectedAgentImage(): AgentMaterialImage | null {
  const images = useCurrentAgentIteration()?.images ?? [];
  const selectedImageId = useAgentStore((state) => state.selectedImageId);
  return images.find(({ aiImageId }) => aiImageId === selectedImageId) ?? images[0] ?? null;
}

export const isIconSetImage = (image: AgentMaterialImage | null): boolean =>
  image?.generationMeta?.iconSet !== undefined;

/** Another image brings its workspace along; the user may go back to the other one. */
export function useWorkspaceOfImage(): void {
  const image = useSelectedAgentImage();
  const imageId = image && (image.aiImageId || image.id);
  const wanted = isIconSetImage(image) ? 'iconset' : 'app-icon';
  useEffect(() => {
    const { workspace, setWorkspace } = useAgentStore.getState();
    if (imageId !== null && workspace !== wanted) setWorkspace(wanted);
  }, [imageId, wanted]);
}
