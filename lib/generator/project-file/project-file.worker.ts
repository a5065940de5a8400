// Writes or reads one project file beside the page, which a large picture would hold up for a second.
import { type MeasuredSource, readProjectFile, writeProjectFile } from './contents';

addEventListener('message', async ({ data }: MessageEvent<MeasuredSource | Blob>) => {
  try {
    postMessage({ answer: await (data instanceof Blob ? readProjectFile(data) : writeProjectFile(data)) });
  } catch (error) {
    postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
});
