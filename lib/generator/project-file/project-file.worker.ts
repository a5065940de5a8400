// Writes or reads one project file in a worker, because a large image would block the page for a second.
import { type MeasuredProjectFile, openProjectFile, readProjectFile, writeProjectFile } from './contents';

export type ProjectFileTask =
  { readonly write: MeasuredProjectFile } | { readonly read: Blob } | { readonly open: Blob | Uint8Array<ArrayBuffer> };

async function run(task: ProjectFileTask): Promise<readonly [result: unknown, transfer: Transferable[]]> {
  if ('write' in task) {
    const file = await writeProjectFile(task.write);
    return [file, [file.buffer]];
  }
  if ('read' in task) return [await readProjectFile(task.read), []];
  const opened = await openProjectFile(task.open);
  return [opened, [opened.image.bytes.buffer]];
}

addEventListener('message', async ({ data }: MessageEvent<ProjectFileTask>) => {
  try {
    const [result, transfer] = await run(data);
    postMessage({ result }, { transfer });
  } catch (error) {
    postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
});
