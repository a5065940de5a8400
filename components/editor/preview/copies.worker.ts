// Makes smaller copies of images because scaling a large one would block the page for too long.
import { createBitmapFile } from '@/lib/utils/image/bitmap-file';
import { decodeImage } from '@/lib/utils/image/decode-image';
import type { WorkerResponse } from '@/lib/utils/worker-pool';

/** Each copy halves the previous one, so that every pixel of the image counts. */
const COPY_SIDES = [1024, 512, 256, 128];

self.onmessage = async ({ data }: MessageEvent<Blob>) => self.postMessage(await respond(data));

async function respond(file: Blob): Promise<WorkerResponse<readonly Blob[]>> {
  try {
    return { result: await createSmallerCopies(file) };
  } catch (error) {
    return { error };
  }
}

/** Returns the copies, the largest first. */
async function createSmallerCopies(file: Blob): Promise<readonly Blob[]> {
  let last = await decodeImage(file);
  const { width, height } = last;
  const side = Math.max(width, height);
  const copies: Blob[] = [];
  for (const smaller of COPY_SIDES.filter((copy) => copy < side)) {
    const copy = await createImageBitmap(last, {
      resizeWidth: Math.max(1, Math.round((width * smaller) / side)),
      resizeHeight: Math.max(1, Math.round((height * smaller) / side)),
      resizeQuality: 'high',
    });
    last.close();
    last = copy;
    copies.push(createBitmapFile(copy));
  }
  last.close();
  return copies;
}
