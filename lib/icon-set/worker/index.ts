import { WorkerPool } from '@/lib/utils/worker-pool';
import type { IconTask } from './icon.worker';

export const iconWorkers = new WorkerPool<IconTask>(
  () => new Worker(new URL('./icon.worker.ts', import.meta.url), { type: 'module' }),
);
