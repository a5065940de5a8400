import { useState } from 'react';
import type { IconSetSheet } from '@/client/iconset/sheets';
import type { IconSetGeneration } from '@/client/iconset/use-icon-set-generation-runner';
import type { WorkspaceState } from '@/client/iconset/workspace/session';
import { getIconSetSheetLength } from '@/lib/icon-set/icon-set-spec';
import { listPendingIcons, type PendingIcon } from '../preview/pending-icons';

export interface PendingSet {
  readonly collectionId: string;
  readonly list: (sheets: readonly IconSetSheet[]) => readonly PendingIcon[];
}

/** Returns the set being generated, even after its plan has ended, because its last sheet arrives later. */
export function usePendingIcons(
  { plan, running, error }: IconSetGeneration,
  { activeJobs, failedJobs, sheets }: Pick<WorkspaceState, 'activeJobs' | 'failedJobs' | 'sheets'>,
): PendingSet | null {
  const [last, setLast] = useState(plan);
  if (plan && plan !== last) setLast(plan);
  const isLastOpen = [...activeJobs, ...failedJobs, ...sheets].some(({ jobId }) => jobId && jobId === last?.jobId);
  const isComplete = last && last.offset + getIconSetSheetLength(last.spec, last.offset) >= last.spec.icons.length;
  const current = plan ?? (isLastOpen && isComplete ? last : null);
  if (!current) return null;
  const hasFailed = plan ? !running && error !== null : failedJobs.some(({ jobId }) => jobId === current.jobId);
  return {
    collectionId: current.id,
    list: (sheets) => listPendingIcons({ plan: current, sheets, isRunning: running, hasFailed }),
  };
}
