import { useEffect } from 'react';
import { isIconSetImage } from '@/lib/agent/conversation-images';
import { useAgentStore, useSelectedAgentImage } from '@/stores/agent';

/** Opens the workspace of a newly selected image. The user can still switch to the other one. */
export function useWorkspaceOfImage(): void {
  const image = useSelectedAgentImage();
  const imageId = image && (image.aiImageId || image.id);
  const wanted = isIconSetImage(image) ? 'iconset' : 'app-icon';
  useEffect(() => {
    const { workspace, setWorkspace } = useAgentStore.getState();
    if (imageId !== null && workspace !== wanted) setWorkspace(wanted);
  }, [imageId, wanted]);
}
