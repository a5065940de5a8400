import {
  dispatchMaterialDeleted,
  dispatchMaterialRenamed,
  triggerRecentMaterialsUpdate,
} from '@/client/materials/material-events';
import { syncInBackground } from '@/client/sync/sync-in-background';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { desktopMaterialKind } from '@/lib/materials/kinds';

/** Updates the panels and the cloud when an agent changes the library, just as after a change by the user. */
export const followMaterials = ({ materials }: DesktopBridge) =>
  materials.onChanged(({ deleted, renamed }) => {
    if (deleted) {
      const { id, remoteId } = deleted;
      dispatchMaterialDeleted(id, desktopMaterialKind(deleted), remoteId ? { remoteId } : {});
    }
    if (renamed?.displayName) dispatchMaterialRenamed(renamed.displayName, renamed.id, renamed.remoteId);
    triggerRecentMaterialsUpdate();
    syncInBackground();
  });
