import { useLanguage, useMaterialTexts } from '@/i18n';
import { exportEditAsPng, openEditFile, saveEditFile } from './edit-files';
import { showFileWork } from './file-work';

function useEditFileTexts() {
  const { tooMany } = useMaterialTexts();
  return { ...useLanguage().t.iconGenerator.preview.fileMenu, tooMany };
}

export function useDroppedEditFile() {
  const texts = useEditFileTexts();
  return (file: File) => showFileWork(openEditFile(texts, file));
}

/** The file menu's actions, with their messages in the user's language. */
export function useEditFiles() {
  const texts = useEditFileTexts();
  return {
    openEditFile: () => showFileWork(openEditFile(texts)),
    saveEditFile: () => showFileWork(saveEditFile(texts)),
    exportEditAsPng: () => showFileWork(exportEditAsPng(texts)),
  };
}
