import { dispatchMaterialDeleted, triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { syncInBackground } from '@/client/sync/sync-in-background';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { desktopMaterialKind } from '@/lib/materials/kinds';

/** Panels hear of what agents do to the library as if a panel had done it, and so does the cloud. */
export const followMaterials = ({ materials }: DesktopBridge) =>
  materials.onChanged(({ deleted }) => {
    if (deleted) {
      const { id, remoteId } = deleted;
      dispatchMaterialDeleted(id, desktopMaterialKind(deleted), remoteId ? { remoteId } : {});
    }
    triggerRecentMaterialsUpdate();
    syncInBackground();
  });
