/** What the user lets leave this device. Ask at the moment of each action: the answer may change at any time. */

export interface PrivacyChoices {
  readonly cloudSyncEnabled: boolean;
  readonly analyticsEnabled: boolean;
}

declare global {
  interface WindowEventMap {
    /** Fired when the privacy choices were saved, or have come from the account. */
    'privacy-settings-changed': CustomEvent<PrivacyChoices>;
  }
}

/** Web storage entries; the preferences of similar names carry the same choices from device to device. */
const PRIVACY_FLAGS = { cloudSync: 'privacy-cloud-sync', analytics: 'privacy-analytics' } as const;

export function isCloudSyncAllowed(): boolean {
  return isAllowed(PRIVACY_FLAGS.cloudSync);
}

export function isAnalyticsAllowed(): boolean {
  return isAllowed(PRIVACY_FLAGS.analytics);
}

export const readPrivacyFlags = (): PrivacyChoices => ({
  cloudSyncEnabled: isCloudSyncAllowed(),
  analyticsEnabled: isAnalyticsAllowed(),
});

/** Fails when web storage does: the old choices then still hold. */
export function writePrivacyFlags(choices: PrivacyChoices): void {
  localStorage.setItem(PRIVACY_FLAGS.cloudSync, String(choices.cloudSyncEnabled));
  localStorage.setItem(PRIVACY_FLAGS.analytics, String(choices.analyticsEnabled));
  window.dispatchEvent(new CustomEvent('privacy-settings-changed', { detail: choices }));
}

function isAllowed(flag: string): boolean {
  try {
    return localStorage.getItem(flag) !== 'false';
  } catch {
    return true;
  }
}
