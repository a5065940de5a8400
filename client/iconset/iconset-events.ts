/** How the panels of icon sets reach each other, the editor and the agent. */

/** Asks for the icon-set workspace, with the set of a material when one is named. */
export const OPEN_ICONSET_EVENT = 'glimbra:open-iconset';
/** A sheet was queued. */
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
