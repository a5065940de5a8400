// Saves the editor's state into a project file and reads it back, in a page. The host has its own pair of functions
// for the same bytes.
import { loadPicture } from '@/lib/utils/image/load-picture';
import { type MeasuredSource, readProjectFile, writeProjectFile } from './contents';
import { normalizeData } from './normalize';
import type { ProjectFileContent, ProjectFileSource } from './types';

export { calculateImageHash } from './contents';
export {
  downloadFile,
  openFilePicker,
  saveFileWithPicker,
  saveGlimbraFileWithPicker,
  savePngFileWithPicker,
} from './pickers';
export type { ProjectFileContent, ProjectFileData, ProjectFileMeta, ProjectFileSource } from './types';

/** Outside pages the work is done in place. */
const hasWorkers = typeof Worker === 'function';

export async function saveGlimbraFile({ imageName, data: source }: ProjectFileSource): Promise<Blob> {
  const data = normalizeData(source);
  const size = await loadPicture(data.imageDataUrl, 'Failed to load image').then(
    ({ naturalWidth, naturalHeight }) => ({ width: naturalWidth, height: naturalHeight }),
    () => null,
  );
  const measured = { imageName, data, size };
  return hasWorkers ? runWorker<Blob>(measured) : writeProjectFile(measured);
}

export function loadGlimbraFile(file: Blob): Promise<ProjectFileContent> {
  return hasWorkers ? runWorker<ProjectFileContent>(file) : readProjectFile(file);
}

export function generateGlimbraFilename(imageName: string): string {
  const name = imageName
    .replace(/\.[^.]*$/, '')
    .replace(/[^\w-]/g, '_')
    .slice(0, 50);
  return `${name}-${new Date().toISOString().slice(0, 10)}.glimbra`;
}

function runWorker<Answer>(request: MeasuredSource | Blob): Promise<Answer> {
  const worker = new Worker(new URL('./project-file.worker.ts', import.meta.url), { type: 'module' });
  return new Promise<Answer>((resolve, reject) => {
    worker.onmessage = ({ data }) => ('error' in data ? reject(new Error(data.error)) : resolve(data.answer));
    worker.onerror = ({ message }) => reject(new Error(message || 'The worker for project files could not start'));
    worker.postMessage(request);
  }).finally(() => worker.terminate());
}
