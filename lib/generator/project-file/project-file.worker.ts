// Writes or reads one project file beside the page, which a large picture would hold up for a second.
import { type MeasuredProjectFile, openProjectFile, readProjectFile, writeProjectFile } from './contents';

export type ProjectFileTask =
  { readonly write: MeasuredProjectFile } | { readonly read: Blob } | { readonly open: Blob };

function run(task: ProjectFileTask): Promise<unknown> {
  if ('write' in task) return writeProjectFile(task.write);
  return 'open' in task ? openProjectFile(task.open) : readProjectFile(task.read);
}

addEventListener('message', async ({ data }: MessageEvent<ProjectFileTask>) => {
  try {
    postMessage({ answer: await run(data) });
  } catch (error) {
    postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
});
