/** What the user lets leave this device. Ask at the moment of each action: the answer may change at any time. */

declare global {
  interface WindowEventMap {
    /** Fired when the privacy choices were saved. */
    'privacy-settings-changed': CustomEvent<{
      readonly cloudSyncEnabled: boolean;
      readonly analyticsEnabled: boolean;
    }>;
  }
}

/** Web storage entries; the preferences of similar names carry the same choices from device to device. */
export const PRIVACY_FLAGS = { cloudSync: 'privacy-cloud-sync', analytics: 'privacy-analytics' } as const;

export function isCloudSyncAllowed(): boolean {
  return isAllowed(PRIVACY_FLAGS.cloudSync);
}

export function isAnalyticsAllowed(): boolean {
  return isAllowed(PRIVACY_FLAGS.analytics);
}

function isAllowed(flag: string): boolean {
  try {
    return localStorage.getItem(flag) !== 'false';
  } catch {
    return true;
  }
}
