import { existsSync, readdirSync, statSync, symlinkSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';
import { getSystemErrorName } from 'node:util';
import { afterEach, expect, it, vi } from 'vitest';
import { createTestFolder, removeTestStores } from '../testing/test-store';
import { evenOnFullDisk, isDiskFull, releaseReserveIfFull, restoreReserve } from './disk-reserve';

afterEach(removeTestStores);

it('gives its reserve up when the disk is full at the start, and only then', () => {
  const folder = createTestFolder();
  restoreReserve(folder);
  expect(statSync(join(folder, 'reserve')).size).toBe(1024 * 1024);
  releaseReserveIfFull(folder);
  expect(readdirSync(folder)).toEqual(['reserve']);
  symlinkSync('/dev/full', join(folder, 'reserve.probe')); // every write fails as on a full disk
  releaseReserveIfFull(folder);
  expect(readdirSync(folder)).toEqual([]);
});

it('takes a quota that is used up for a full disk', () => {
  const errno = -constants.errno.EDQUOT;
  for (const code of ['UNKNOWN', getSystemErrorName(errno)]) {
    expect(isDiskFull(Object.assign(new Error(`${code}, write`), { code, errno }))).toBe(true);
  }
});

it('tries a step again with the room of the reserve, once', () => {
  const folder = createTestFolder();
  const full = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  const step = vi.fn(() => {
    if (existsSync(join(folder, 'reserve'))) throw full;
    return 'done';
  });
  restoreReserve(folder);
  expect(evenOnFullDisk(folder, step)).toBe('done');
  const fail = () => {
    throw full;
  };
  expect(() => evenOnFullDisk(folder, fail)).toThrow(full);
  restoreReserve(folder);
  expect(() => evenOnFullDisk(folder, () => JSON.parse('{'))).toThrow(SyntaxError);
  expect(readdirSync(folder)).toEqual(['reserve']);
});
