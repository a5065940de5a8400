import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createBroughtFiles, ENDLESS_DRAWINGS } from '@/lib/utils/image/testing/brought-files';
import { drawsTooLong } from './drawing-trial';
import { isHarmful, readImageFile } from './image-gate';

const folder = mkdtempSync(join(tmpdir(), 'glimbra-gate-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('each file becomes an image or is refused by name', async () => {
  for (const { name, bytes, mimeType } of await createBroughtFiles()) {
    const path = join(folder, name);
    writeFileSync(path, bytes);
    const read = readImageFile(path).then(
      (image) => image.mimeType,
      (error: Error) => error.message,
    );
    expect(await read).toEqual(mimeType ?? expect.stringContaining(`“${name}” `));
  }
});

test.skipIf(process.platform === 'win32')('neither devices nor pipes nor endless files hold the host up', async () => {
  execFileSync('mkfifo', [join(folder, 'pipe.png')]);
  symlinkSync('/dev/zero', join(folder, 'zero.png'));
  writeFileSync(join(folder, 'long.png'), '');
  truncateSync(join(folder, 'long.png'), 201 * 1024 * 1024);
  await expect(readImageFile(join(folder, 'pipe.png'))).rejects.toThrow('“pipe.png” is not a file');
  await expect(readImageFile(join(folder, 'zero.png'))).rejects.toThrow('“zero.png” is not a file');
  await expect(readImageFile(folder)).rejects.toThrow('is not a file');
  await expect(readImageFile(join(folder, 'long.png'))).rejects.toThrow('“long.png” is larger');
  symlinkSync('whole.png', join(folder, 'link'));
  expect(await readImageFile(join(folder, 'link'))).toMatchObject({ mimeType: 'image/png' });
});

test('a drawing that never ends is given up, and the next one is drawn', async () => {
  const endless = Buffer.from(ENDLESS_DRAWINGS['uses.svg'] ?? '');
  const trials = [endless, Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>'), Buffer.from('<svg')];
  expect(await Promise.all(trials.map(drawsTooLong))).toEqual([true, false, false]);
});

test('of what is stored, only endless drawings are held back', async () => {
  const harmful: string[] = [];
  for (const { name, bytes } of await createBroughtFiles()) if (await isHarmful(name, bytes)) harmful.push(name);
  expect(harmful).toEqual(Object.keys(ENDLESS_DRAWINGS));
});
