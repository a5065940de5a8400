import { useLanguage, useMaterialTexts } from '@/i18n';
import { exportEditAsPng, openEditFile, saveEditFile } from './edit-files';
import { showFileWork } from './file-work';

/** The file menu's actions, with their messages in the user's language. */
export function useEditFiles() {
  const { tooMany } = useMaterialTexts();
  const texts = { ...useLanguage().t.iconGenerator.preview.fileMenu, tooMany };
  return {
    openEditFile: () => showFileWork(openEditFile(texts)),
    saveEditFile: () => showFileWork(saveEditFile(texts)),
    exportEditAsPng: () => showFileWork(exportEditAsPng(texts)),
  };
}
