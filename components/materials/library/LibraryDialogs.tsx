import { useMaterialsStore } from '@/stores/materials';
import { DeleteMaterialsDialog } from '../DeleteMaterialsDialog';
import { RenameMaterialDialog } from '../RenameMaterialDialog';
import type { LibraryActions } from './use-library-actions';

/** The dialogs that open on top of the library. */
export function LibraryDialogs({ actions }: { readonly actions: LibraryActions }) {
  const { deleteDialogOpen, isDeleting, selectedIds, closeDeleteDialog } = useMaterialsStore();
  const { itemToRename } = actions;
  return (
    <>
      <DeleteMaterialsDialog
        open={deleteDialogOpen}
        onOpenChange={closeDeleteDialog}
        isDeleting={isDeleting}
        onConfirm={actions.deleteLibraryMaterial}
      />
      <DeleteMaterialsDialog
        open={actions.isBatchDeleteOpen}
        onOpenChange={actions.closeBatchDelete}
        count={isDeleting ? actions.batch.count : selectedIds.size}
        done={actions.batch.done}
        isDeleting={isDeleting}
        onConfirm={actions.deleteSelectedMaterials}
      />
      {itemToRename && (
        <RenameMaterialDialog
          open={actions.isRenameOpen}
          onOpenChange={actions.setIsRenameOpen}
          currentName={actions.currentItemName}
          materialId={itemToRename.id}
          materialType={itemToRename.type}
          onRename={actions.rename}
        />
      )}
    </>
  );
}
