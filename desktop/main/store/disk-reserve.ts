// Keeps a file that only takes up space, and is deleted when the disk is full, so that the user can still free space.
import { randomBytes } from 'node:crypto';
import { existsSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';

const RESERVE_BYTES = 1024 * 1024;
/** The minimum that a start writes. */
const START_BYTES = 256 * 1024;
/** The free space required before the reserve is created again. */
const SPARE_BYTES = 16 * RESERVE_BYTES;

/** Network drives may report a full disk as late as during a sync. */
const DISK_FULL = /^(ENOSPC|SQLITE_FULL|SQLITE_IOERR_(WRITE|FSYNC|SHMSIZE))$/;
/** Compared by number because Node has no name for this error: its `code` differs between functions. */
const QUOTA_USED_UP = -constants.errno.EDQUOT;

const getReservePath = (folder: string) => join(folder, 'reserve');

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error &&
  (('code' in error && DISK_FULL.test(String(error.code))) || ('errno' in error && error.errno === QUOTA_USED_UP));

/** Returns false when the reserve was already released. */
function releaseReserve(folder: string): boolean {
  const path = getReservePath(folder);
  if (!existsSync(path)) return false;
  rmSync(path);
  return true;
}

/** Must run before anything else is written at the start. */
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

/** Retries the step after releasing the reserve. For steps that free space, or that must not fail. */
export function withDiskReserve<T>(folder: string, step: () => T): T {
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
    writeFileSync(path, randomBytes(RESERVE_BYTES)); // random because some file systems compress
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}
