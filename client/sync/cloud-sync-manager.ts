/** Brings local materials and history into line with the cloud account. This build doesn't sync yet: nothing is sent. */
export const desktopCloudSyncManager = {
  /** Asks for one full sync for each new trigger, usually the user's id. */
  startStartupSync(_trigger = 'signed-in'): void {},
  /** Stops a running sync; the next one goes on where it was. */
  async pause(): Promise<void> {},
};
