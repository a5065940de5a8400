// Opening and saving files with the browser's own dialogs.

interface FileType {
  readonly description: string;
  /** MIME type → endings with their dot. */
  readonly accept: Readonly<Record<string, readonly string[]>>;
}

declare global {
  interface Window {
    /** Not in every browser, and not in the DOM types yet. */
    showSaveFilePicker?(options: {
      readonly suggestedName: string;
      readonly types: readonly [FileType];
    }): Promise<FileSystemFileHandle>;
  }
}

/** False when the user canceled. */
export async function saveFileWithPicker(
  blob: Blob,
  suggestedName: string,
  { description = 'File', accept = { '*/*': [] } }: Partial<FileType> = {},
): Promise<boolean> {
  if (window.showSaveFilePicker) {
    try {
      const types = [{ description, accept }] as const;
      const handle = await window.showSaveFilePicker({ suggestedName, types }).catch(unlessCanceled);
      if (!handle) return false;
      const file = await handle.createWritable();
      await file.write(blob);
      await file.close();
      return true;
    } catch (error) {
      console.warn('File System Access API failed, falling back to download:', error);
    }
  }
  downloadFile(blob, suggestedName);
  return true;
}

function unlessCanceled(error: unknown): null {
  if (error instanceof DOMException && error.name === 'AbortError') return null;
  throw error;
}

export const saveGlimbraFileWithPicker = (blob: Blob, name: string): Promise<boolean> =>
  saveFileWithPicker(blob, name, {
    description: 'Glimbra Edit File',
    accept: { 'application/octet-stream': ['.glimbra'] },
  });

export const savePngFileWithPicker = (blob: Blob, name: string): Promise<boolean> =>
  saveFileWithPicker(blob, name, { description: 'PNG Image', accept: { 'image/png': ['.png'] } });

export function downloadFile(blob: Blob, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = fileName;
  document.body.append(link);
  link.click();
  link.remove();
  // The browser reads the address a little later.
  setTimeout(() => URL.revokeObjectURL(link.href), 1000);
}

/** Asks for a project file; null when the user chose none, or none has come soon after the dialog. */
export async function openFilePicker(): Promise<File | null> {
  const { promise: nothing, resolve } = Promise.withResolvers<readonly File[]>();
  const giveUpSoon = () => setTimeout(() => resolve([]), 300);
  window.addEventListener('focus', giveUpSoon, { once: true });
  const [file = null] = await Promise.race([chooseFiles({ accept: '.glimbra' }), nothing]);
  window.removeEventListener('focus', giveUpSoon);
  return file;
}

export interface FileChoice {
  /** Endings and MIME types, with commas between them. */
  readonly accept: string;
  readonly multiple?: boolean;
}

let endFormerChoice = () => {};

/**
 * Asks for files with the browser's own dialog; none when the user canceled. The files may come long after the dialog has
 * closed: some browsers fetch them from elsewhere first. Older ones don't tell of a cancel: there, the next question ends
 * this one.
 */
export function chooseFiles({ accept, multiple = false }: FileChoice): Promise<readonly File[]> {
  endFormerChoice();
  return new Promise((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, multiple });
    const settle = () => resolve([...(input.files ?? [])]);
    endFormerChoice = settle;
    input.addEventListener('change', settle);
    input.addEventListener('cancel', settle);
    input.click();
  });
}
