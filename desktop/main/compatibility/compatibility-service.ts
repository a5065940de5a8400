// The minimum-version gate. While this version is too old for the service, new paid work is refused here, before
// anything leaves the machine.
import type { CompatibilityStatus } from '@/desktop/shared/updates';
import {
  compareDesktopVersions,
  type DesktopCompatibilityPolicy,
  type DesktopUpgradeRequiredResponse,
  desktopUpgradeResponse,
  parseDesktopCompatibilityPolicy,
  requiresDesktopUpgrade,
} from '@/lib/desktop/compatibility';
import { isDesktopPaidRequest } from '@/lib/operations/admission';
import { isRecord } from '@/lib/utils/records';
import { getAppVersion, getRemoteApiBaseUrl } from '../configuration';
import { readText } from '../read-response';
import { getDesktopUserAgent } from '../remote-api/service-request';
import { now } from '../storage-helpers';
import type { DesktopStore } from '../store/desktop-store';

export const REFRESH_MS = 5 * 60 * 1000;
const FETCH_TIMEOUT_MS = 5000;
const SETTING = 'desktop_compatibility_policy';

export class DesktopCompatibilityService {
  readonly #store: Pick<DesktopStore, 'getSetting' | 'setSetting'>;
  readonly #onChange: () => void;
  readonly #baseUrl = getRemoteApiBaseUrl();
  #policy: DesktopCompatibilityPolicy;
  #checkedAt: number | null = null;
  #lastAttempt = 0;
  #failed = false;
  /** Incremented when a response names a new minimum, which makes policy requests in flight out of date. */
  #revision = 0;
  #pending: Promise<void> | null = null;

  constructor(store: Pick<DesktopStore, 'getSetting' | 'setSetting'>, onChange: () => void = () => {}) {
    this.#store = store;
    this.#onChange = onChange;
    this.#policy = this.#readStored() ?? { schemaVersion: 1, minimumVersion: null };
  }

  getStatus(): CompatibilityStatus {
    const { minimumVersion } = this.#policy;
    return {
      minimumVersion,
      required: requiresDesktopUpgrade(getAppVersion(), minimumVersion),
      checkedAt: this.#checkedAt,
      error: this.#failed,
    };
  }

  /** Never rejects. */
  refresh(): Promise<void> {
    this.#pending ??= this.#fetchPolicy().finally(() => {
      this.#pending = null;
    });
    return this.#pending;
  }

  /** Returns a response that refuses the request, or null to let it pass. */
  async beforeRequest(url: string, method: string): Promise<DesktopUpgradeRequiredResponse | null> {
    if (!isDesktopPaidRequest(new URL(url, this.#baseUrl).pathname, method)) return null;
    if (now() - this.#lastAttempt >= REFRESH_MS) await this.refresh();
    const { required, minimumVersion } = this.getStatus();
    return required && minimumVersion !== null ? desktopUpgradeResponse(minimumVersion) : null;
  }

  /** Learns a higher minimum from a refusal of the service. */
  observeResponse({ status, headers }: Pick<Response, 'status' | 'headers'>): void {
    if (status !== 426 || headers.get('x-glimbra-desktop-upgrade') !== 'required') return;
    const policy = parseOrNull({
      schemaVersion: 1,
      minimumVersion: headers.get('x-glimbra-desktop-minimum-version') || undefined,
    });
    if (!policy || compareDesktopVersions(policy.minimumVersion, this.#policy.minimumVersion) === -1) return;
    this.#revision += 1;
    this.#adopt(policy);
    this.#onChange();
  }

  async #fetchPolicy(): Promise<void> {
    const revision = this.#revision;
    this.#lastAttempt = now();
    const policy = await requestPolicy(this.#baseUrl).catch(() => null);
    if (revision !== this.#revision) return;
    if (policy) this.#adopt(policy);
    else this.#failed = true;
    this.#onChange();
  }

  #adopt(policy: DesktopCompatibilityPolicy): void {
    this.#failed = !this.#save(policy);
    this.#checkedAt = now();
  }

  /** Returns false when the policy couldn't be stored, and so holds for this run only. */
  #save(policy: DesktopCompatibilityPolicy): boolean {
    this.#policy = policy;
    try {
      this.#store.setSetting(SETTING, JSON.stringify({ baseUrl: this.#baseUrl, policy }));
      return true;
    } catch {
      return false;
    }
  }

  /** Null unless the policy came from the service that is in use now. */
  #readStored(): DesktopCompatibilityPolicy | null {
    try {
      const stored: unknown = JSON.parse(this.#store.getSetting(SETTING) ?? 'null');
      return isRecord(stored) && stored.baseUrl === this.#baseUrl ? parseOrNull(stored.policy) : null;
    } catch {
      return null;
    }
  }
}

function parseOrNull(value: unknown): DesktopCompatibilityPolicy | null {
  try {
    return parseDesktopCompatibilityPolicy(value);
  } catch {
    return null;
  }
}

async function requestPolicy(baseUrl: string): Promise<DesktopCompatibilityPolicy> {
  const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS);
  const response = await fetch(`${baseUrl}/api/desktop/compatibility`, {
    credentials: 'omit',
    redirect: 'error',
    signal,
    headers: { 'User-Agent': getDesktopUserAgent() },
  });
  const text = await readText(response, signal);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return parseDesktopCompatibilityPolicy(JSON.parse(text));
}
