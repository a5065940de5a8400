// A full disk must not keep the user from making room: a file that only takes up space gives way to what has to be written.
import { randomBytes } from 'node:crypto';
import { existsSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';

const RESERVE_BYTES = 1024 * 1024;
/** What a start writes at least. */
const START_BYTES = 256 * 1024;
/** So much must be free before the reserve is made again. */
const SPARE_BYTES = 16 * RESERVE_BYTES;

/** Disks in the network may tell of it as late as with a sync. */
const DISK_FULL = /^(ENOSPC|SQLITE_FULL|SQLITE_IOERR_(WRITE|FSYNC|SHMSIZE))$/;
/** Node knows no name for it: its `code` is "UNKNOWN" or the number in a sentence, as each function likes. */
const QUOTA_USED_UP = -constants.errno.EDQUOT;

const getReservePath = (folder: string) => join(folder, 'reserve');

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error &&
  (('code' in error && DISK_FULL.test(String(error.code))) || ('errno' in error && error.errno === QUOTA_USED_UP));

/** False: it has been given up already. */
function releaseReserve(folder: string): boolean {
  const path = getReservePath(folder);
  if (!existsSync(path)) return false;
  rmSync(path);
  return true;
}

/** Before anything else is written at the start. */
export function releaseReserveIfFull(folder: string): void {
  const probe = join(folder, 'reserve.probe');
  try {
    writeFileSync(probe, randomBytes(START_BYTES));
  } catch (error) {
    if (isDiskFull(error)) releaseReserve(folder);
  } finally {
    rmSync(probe, { force: true });
  }
}

/** For steps that make room, or that can't wait for it. */
export function evenOnFullDisk<T>(folder: string, step: () => T): T {
  try {
    return step();
  } catch (error) {
    if (!isDiskFull(error) || !releaseReserve(folder)) throw error;
    return step();
  }
}

export function restoreReserve(folder: string): void {
  const path = getReservePath(folder);
  const { bavail, bsize } = statfsSync(folder);
  if (existsSync(path) || bavail * bsize < SPARE_BYTES) return;
  try {
    writeFileSync(path, randomBytes(RESERVE_BYTES)); // random, as some disks compress
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}
