import { existsSync, readdirSync, statSync, symlinkSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';
import { getSystemErrorName } from 'node:util';
import { afterEach, expect, it, vi } from 'vitest';
import { createTestFolder, removeTestStores } from '../testing/test-store';
import { isDiskFull, releaseReserveIfFull, restoreReserve, withDiskReserve } from './disk-reserve';

afterEach(removeTestStores);

it('releases the reserve at the start only if the disk is full', () => {
  const folder = createTestFolder();
  restoreReserve(folder);
  expect(statSync(join(folder, 'reserve')).size).toBe(1024 * 1024);
  releaseReserveIfFull(folder);
  expect(readdirSync(folder)).toEqual(['reserve']);
  symlinkSync('/dev/full', join(folder, 'reserve.probe')); // every write fails as on a full disk
  releaseReserveIfFull(folder);
  expect(readdirSync(folder)).toEqual([]);
});

it('treats an exhausted quota as a full disk', () => {
  const errno = -constants.errno.EDQUOT;
  for (const code of ['UNKNOWN', getSystemErrorName(errno)]) {
    expect(isDiskFull(Object.assign(new Error(`${code}, write`), { code, errno }))).toBe(true);
  }
});

it('releases the reserve and retries a failed step once', () => {
  const folder = createTestFolder();
  const full = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  const step = vi.fn(() => {
    if (existsSync(join(folder, 'reserve'))) throw full;
    return 'done';
  });
  restoreReserve(folder);
  expect(withDiskReserve(folder, step)).toBe('done');
  const fail = () => {
    throw full;
  };
  expect(() => withDiskReserve(folder, fail)).toThrow(full);
  restoreReserve(folder);
  expect(() => withDiskReserve(folder, () => JSON.parse('{'))).toThrow(SyntaxError);
  expect(readdirSync(folder)).toEqual(['reserve']);
});
