/** Events between the panels of icon sets, the editor and the agent. */

/** Opens the icon-set workspace and, when a material is given, its set. */
export const OPEN_ICONSET_EVENT = 'glimbra:open-iconset';
/** Dispatched when a sheet was queued. */
export const ICONSET_JOB_EVENT = 'glimbra:iconset-job';

declare global {
  interface WindowEventMap {
    [OPEN_ICONSET_EVENT]: CustomEvent<{ readonly materialId: string }>;
    [ICONSET_JOB_EVENT]: CustomEvent<{ readonly jobId: string; readonly userId: string }>;
  }
}

export function requestOpenIconSet(materialId: string): void {
  window.dispatchEvent(new CustomEvent(OPEN_ICONSET_EVENT, { detail: { materialId } }));
}

export function announceIconSetJob(jobId: string, userId: string): void {
  window.dispatchEvent(new CustomEvent(ICONSET_JOB_EVENT, { detail: { jobId, userId } }));
}
