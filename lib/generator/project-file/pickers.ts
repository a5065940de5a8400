// Opens and saves files with the browser's own dialogs.

interface FileType {
  readonly description: string;
  /** MIME type → file extensions with their dot. */
  readonly accept: Readonly<Record<string, readonly string[]>>;
}

declare global {
  interface Window {
    /** Missing in some browsers, and in the DOM types. */
    showSaveFilePicker?(options: {
      readonly suggestedName: string;
      readonly types: readonly [FileType];
    }): Promise<FileSystemFileHandle>;
  }
}

/** Resolves to false when the user cancels. */
export async function saveFileWithPicker(
  blob: Blob,
  suggestedName: string,
  { description = 'File', accept = { '*/*': [] } }: Partial<FileType> = {},
): Promise<boolean> {
  if (window.showSaveFilePicker) {
    try {
      const types = [{ description, accept }] as const;
      const handle = await window.showSaveFilePicker({ suggestedName, types }).catch(ignoreCancel);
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

function ignoreCancel(error: unknown): null {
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
  // The browser reads the URL a little after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 1000);
}

/** Lets the user choose a project file. Resolves to null if none arrives soon after the dialog has closed. */
export async function openFilePicker(): Promise<File | null> {
  const { promise: nothing, resolve } = Promise.withResolvers<readonly File[]>();
  const startTimeout = () => setTimeout(() => resolve([]), 300);
  window.addEventListener('focus', startTimeout, { once: true });
  const [file = null] = await Promise.race([chooseFiles({ accept: '.glimbra' }), nothing]);
  window.removeEventListener('focus', startTimeout);
  return file;
}

export interface FileChoice {
  /** File extensions and MIME types, separated by commas. */
  readonly accept: string;
  readonly multiple?: boolean;
}

let cancelPreviousChoice = () => {};

/**
 * Lets the user choose files in the browser's own dialog. Resolves to an empty list when the user cancels. The files
 * can arrive long after the dialog has closed, because some browsers download them first. Older browsers don't report a
 * cancel: there, the promise is pending until the next call.
 */
export function chooseFiles({ accept, multiple = false }: FileChoice): Promise<readonly File[]> {
  cancelPreviousChoice();
  return new Promise((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, multiple });
    const settle = () => resolve([...(input.files ?? [])]);
    cancelPreviousChoice = settle;
    input.addEventListener('change', settle);
    input.addEventListener('cancel', settle);
    input.click();
  });
}
