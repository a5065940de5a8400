import { useState } from 'react';
import { chooseImageFiles } from '@/client/materials/choose-images';
import { copyToCloud } from '@/client/materials/copy-to-cloud';
import { deleteMaterial } from '@/client/materials/delete-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useLanguage, useMaterialTexts } from '@/i18n';
import { getCloudImageName } from '@/lib/materials/kinds';
import { desktopMaterialToRecentItem, type RecentMaterialItem } from '@/lib/materials/recent-items';
import { describeError } from '@/lib/utils/describe-error';
import { toast } from '@/stores/toast';

export function useRecentActions(
  onSelect: (item: RecentMaterialItem) => void,
  onUpload: (files: readonly File[]) => void,
) {
  const { t } = useLanguage();
  const materialTexts = useMaterialTexts();
  const [itemToDelete, setItemToDelete] = useState<RecentMaterialItem | null>(null);
  const [isDeleteOpen, setIsDeleteOpen] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  const showError = (description: string) => toast({ title: t.common.error, description, variant: 'destructive' });

  return {
    /** Lets the user choose files. The host imports them itself, and the first one is selected. */
    importImages: async () => {
      const bridge = getDesktopBridge();
      if (!bridge) {
        const files = await chooseImageFiles();
        if (files.length > 0) onUpload(files);
        return;
      }
      try {
        const materials = await bridge.materials.importFiles();
        const [first] = materials;
        if (!first) return;
        onSelect(desktopMaterialToRecentItem(first));
        triggerRecentMaterialsUpdate();
        void copyToCloud(materials);
      } catch (error) {
        console.error('Failed to import images:', error);
        toast({ title: materialTexts.importFailed, description: describeError(error), variant: 'destructive' });
      }
    },
    download: async ({ id, type, imageUrl }: RecentMaterialItem) => {
      try {
        const { downloadImageSource } = await import('@/client/materials/image-download');
        await downloadImageSource(imageUrl, getCloudImageName(type, id));
      } catch (error) {
        console.error('Failed to download material:', error);
        showError(t.ai.download.failed);
      }
    },
    askToDelete: (item: RecentMaterialItem) => {
      setItemToDelete(item);
      setIsDeleteOpen(true);
    },
    deleteDialog: {
      open: isDeleteOpen,
      onOpenChange: setIsDeleteOpen,
      isDeleting,
      onConfirm: async () => {
        if (!itemToDelete) return;
        setIsDeleting(true);
        const isDeleted = await deleteMaterial(itemToDelete.id, itemToDelete.type);
        setIsDeleting(false);
        setIsDeleteOpen(false);
        if (!isDeleted) showError(materialTexts.deleteFailed);
      },
    },
  };
}
