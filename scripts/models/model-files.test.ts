import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { expect, test } from 'vitest';
import { BACKGROUND_REMOVAL_MODEL } from '@/lib/background-removal/model';
import { ensureModelFiles } from './model-files';

test('the model files have the sizes and digests that the application expects', async () => {
  const folder = await ensureModelFiles();
  for (const { id, objectKey, bytes, sha256 } of BACKGROUND_REMOVAL_MODEL.files) {
    const hash = createHash('sha256');
    const file = createReadStream(join(folder, objectKey));
    await pipeline(file, hash);
    expect([id, file.bytesRead, hash.digest('hex')]).toEqual([id, bytes, sha256]);
  }
});
