import type { SecondInstance } from './types';

export interface InstanceLockOptions {
  /** The user-data folder: one instance runs for each. */
  readonly folder: string;
  /** Handed to the instance that holds the lock. */
  readonly commandLine: readonly string[];
  readonly onSecondInstance: (instance: SecondInstance) => void;
}

export interface InstanceLock {
  release(): void;
}

/** Null: another instance holds the lock and has got our command line. */
export async function acquireInstanceLock(_options: InstanceLockOptions): Promise<InstanceLock | null> {
  return { release() {} };
}
