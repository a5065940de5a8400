import { useLanguage } from '@/i18n';
import { exportEditAsPng, openEditFile, saveEditFile } from './edit-files';

/** The file menu's actions, with their messages in the user's language. */
export function useEditFiles() {
  const texts = useLanguage().t.iconGenerator.preview.fileMenu;
  return {
    openEditFile: () => openEditFile(texts),
    saveEditFile: () => saveEditFile(texts),
    exportEditAsPng: () => exportEditAsPng(texts),
  };
}
