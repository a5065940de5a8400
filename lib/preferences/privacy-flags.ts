/**
 * What the signed-in user lets leave this device, as far as it is known here. Each user's choices are kept and recalled
 * at the next sign-in. Whoever sends pictures asks the account, too: `mayCopyToCloud`.
 */
import { isRecord } from '@/lib/utils/records';
import { getSessionUserId, onSessionUserChange, toStorageUserId } from '@/stores/session';

export interface PrivacyChoices {
  readonly cloudSyncEnabled: boolean;
  readonly analyticsEnabled: boolean;
}

declare global {
  interface WindowEventMap {
    /** Fired when the privacy choices were saved, have come from the account, or are another user's. */
    'privacy-settings-changed': CustomEvent<PrivacyChoices>;
  }
}

/** Web storage entries; the preferences of similar names carry the same choices from device to device. */
const PRIVACY_FLAGS = { cloudSyncEnabled: 'privacy-cloud-sync', analyticsEnabled: 'privacy-analytics' } as const;

/** Prohibitions for which web storage has no room. They hold as long as the page. */
let unstored: Partial<PrivacyChoices> = {};

const toKey = (userId: string | null) => `glimbra-privacy-choices:${toStorageUserId(userId)}`;

export function isCloudSyncAllowed(): boolean {
  return readKnownChoices().cloudSyncEnabled ?? true;
}

export function isAnalyticsAllowed(): boolean {
  return readKnownChoices().analyticsEnabled ?? true;
}

export const readPrivacyFlags = (): PrivacyChoices => ({
  cloudSyncEnabled: isCloudSyncAllowed(),
  analyticsEnabled: isAnalyticsAllowed(),
});

/** Without what this device has never heard of the user. */
export function readKnownChoices(): Partial<PrivacyChoices> {
  try {
    const known = Object.entries(PRIVACY_FLAGS).map(([name, flag]) => [name, localStorage.getItem(flag)] as const);
    const stored = known.filter(([, text]) => text !== null).map(([name, text]) => [name, text !== 'false']);
    return { ...Object.fromEntries(stored), ...unstored };
  } catch {
    return unstored;
  }
}

export function writePrivacyFlags(choices: Partial<PrivacyChoices>): void {
  const known = { ...readKnownChoices(), ...choices };
  showFlags(known, () => localStorage.setItem(toKey(getSessionUserId()), JSON.stringify(known)));
}

function showFlags(choices: Partial<PrivacyChoices>, keep = () => {}): void {
  try {
    for (const [name, flag] of Object.entries(PRIVACY_FLAGS)) {
      const choice = choices[name as keyof PrivacyChoices];
      if (choice === undefined) localStorage.removeItem(flag);
      else localStorage.setItem(flag, String(choice));
    }
    keep();
    unstored = {};
  } catch (error) {
    console.error('Failed to store the privacy choices:', error);
    unstored = Object.fromEntries(Object.entries(choices).filter(([, isAllowed]) => isAllowed === false));
  }
  window.dispatchEvent(new CustomEvent('privacy-settings-changed', { detail: readPrivacyFlags() }));
}

/** Or one user's pictures would go by what another one has chosen. */
function recallChoices(userId: string | null): void {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(toKey(userId)) ?? '{}');
    const { cloudSyncEnabled, analyticsEnabled } = isRecord(stored) ? stored : {};
    showFlags({
      ...(typeof cloudSyncEnabled === 'boolean' && { cloudSyncEnabled }),
      ...(typeof analyticsEnabled === 'boolean' && { analyticsEnabled }),
    });
  } catch (error) {
    console.warn('Failed to recall the privacy choices:', error);
  }
}

onSessionUserChange(recallChoices);
// The editor may be loaded only after the sign-in.
if (getSessionUserId()) recallChoices(getSessionUserId());
