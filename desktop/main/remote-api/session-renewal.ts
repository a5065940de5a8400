// Keeps the session with the service alive: trades the lasting device credential for new cookies before they run out.
import { readRefusalSentence } from '@/lib/utils/refusal';
import { getRemoteApiBaseUrl } from '../configuration';
import type { DesktopStore } from '../store/desktop-store';
import type { RemoteSignIn } from '../store/remote-sign-in';
import { callService } from './service-call';
import { parseSignIn } from './service-response';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const AUTH_REFRESH_SESSION_SAFETY_MS = 30 * MINUTE_MS;
const AUTH_REFRESH_DEVICE_SAFETY_MS = 14 * DAY_MS;
/** The renewal interval for sessions whose cookies have no expiry time. */
const AUTH_REFRESH_UNKNOWN_TTL_MS = 6 * HOUR_MS;
const AUTH_REFRESH_RETRY_MS = 5 * MINUTE_MS;
const AUTH_REFRESH_MIN_DELAY_MS = 5000;
const AUTH_REFRESH_MAX_DELAY_MS = DAY_MS;

/** Refusals that mean the credential will never work again. Any other refusal may be temporary. */
const DEFINITIVE_FAILURES = ['desktop device credential is invalid', 'desktop device user no longer exists'];

export interface SessionRenewalEvents {
  /** Called when requests of the previous sign-in must be cancelled. */
  readonly onStopped: () => void;
  readonly onStatusChanged: () => void;
  /** Called when the service has rejected the credential for good. */
  readonly onRevoked: (message: string) => void;
}

export class SessionRenewal {
  readonly #store: DesktopStore;
  readonly #events: SessionRenewalEvents;
  #authMaintenanceEnabled = false;
  #authStateVersion = 0;
  #authRefreshTimer: NodeJS.Timeout | null = null;
  #authRefreshPromise: Promise<boolean> | null = null;
  #renewals = 0;

  constructor(store: DesktopStore, events: SessionRenewalEvents) {
    this.#store = store;
    this.#events = events;
  }

  /** Changes with each sign-in and sign-out: callers discard responses to requests from before the change. */
  get authStateVersion(): number {
    return this.#authStateVersion;
  }

  /** Counts renewals, so that callers can tell whether the session was renewed since their request was sent. */
  get renewals(): number {
    return this.#renewals;
  }

  startAuthMaintenance(): void {
    this.#authMaintenanceEnabled = true;
    this.scheduleAuthRefresh();
  }

  stopAuthMaintenance(): void {
    this.#authMaintenanceEnabled = false;
    this.#authStateVersion += 1;
    this.#clearAuthRefreshTimer();
    this.#authRefreshPromise = null;
    this.#events.onStopped();
  }

  /** Replaces the previous sign-in. */
  acceptSignIn(signIn: RemoteSignIn): void {
    this.stopAuthMaintenance();
    this.#storeSignIn(signIn);
  }

  /** Returns null when there is no session to renew. */
  getNextAuthRefreshDelayMs(): number | null {
    const store = this.#store;
    if (store.getAuthState().mode !== 'signed-in') return null;
    if (!store.getDeviceCredential()) return store.hasDeviceCredentialSetting() ? AUTH_REFRESH_RETRY_MS : null;
    if (!store.hasRemoteSession()) return AUTH_REFRESH_MIN_DELAY_MS;
    const now = Date.now();
    const sessionEnd = store.getRemoteSessionExpiresAt();
    const credentialEnd = store.getDeviceCredentialExpiresAt();
    const refreshAt = Math.min(
      sessionEnd === null ? now + AUTH_REFRESH_UNKNOWN_TTL_MS : sessionEnd - AUTH_REFRESH_SESSION_SAFETY_MS,
      credentialEnd === null ? Number.POSITIVE_INFINITY : credentialEnd - AUTH_REFRESH_DEVICE_SAFETY_MS,
    );
    return Math.min(Math.max(refreshAt - now, AUTH_REFRESH_MIN_DELAY_MS), AUTH_REFRESH_MAX_DELAY_MS);
  }

  scheduleAuthRefresh(delay = this.getNextAuthRefreshDelayMs()): void {
    this.#clearAuthRefreshTimer();
    if (!this.#authMaintenanceEnabled || delay === null) return;
    this.#authRefreshTimer = setTimeout(() => {
      this.#authRefreshTimer = null;
      this.#refreshAuthIfNeeded();
    }, delay);
  }

  /** Resolves to true when the session was renewed. Concurrent callers share one request. */
  restoreSession(): Promise<boolean> {
    if (this.#authRefreshPromise) return this.#authRefreshPromise;
    const refresh = this.#restoreSessionInternal().finally(() => {
      if (this.#authRefreshPromise === refresh) this.#authRefreshPromise = null;
    });
    this.#authRefreshPromise = refresh;
    return refresh;
  }

  async #refreshAuthIfNeeded(): Promise<void> {
    const version = this.#authStateVersion;
    const isRestored = await this.restoreSession().catch((error: unknown) => {
      console.warn('Failed to refresh Desktop auth session:', error);
      return false;
    });
    if (isRestored || version !== this.#authStateVersion) return; // a successful renewal schedules the next one
    this.scheduleAuthRefresh(this.#shouldRetryAuthRefresh() ? AUTH_REFRESH_RETRY_MS : undefined);
  }

  #shouldRetryAuthRefresh(): boolean {
    const store = this.#store;
    // Without secure storage the credential is only kept in memory, not in the settings.
    const hasCredential = store.hasDeviceCredentialSetting() || store.getDeviceCredential() !== null;
    return store.getAuthState().mode === 'signed-in' && hasCredential;
  }

  async #restoreSessionInternal(): Promise<boolean> {
    const credential = this.#store.getDeviceCredential();
    if (this.#store.getAuthState().mode === 'guest' || !credential) return false;
    const version = this.#authStateVersion;
    const response = await refreshSession(credential);
    if (version !== this.#authStateVersion) return false;
    if (response.ok) {
      this.#storeSignIn(parseSignIn(response.data, response.headers));
      return true;
    }
    const message = readRefusalSentence(response.data) ?? '';
    const isRefused = response.status === 401 || response.status === 403;
    if (isRefused && isDefinitiveDeviceCredentialFailure(message)) this.#events.onRevoked(message);
    return false;
  }

  #storeSignIn(signIn: RemoteSignIn): void {
    this.#store.setRemoteSignIn(signIn, getRemoteApiBaseUrl());
    this.#renewals += 1;
    this.#authMaintenanceEnabled = true;
    // The minimum delay prevents constant renewals when a clock far ahead makes new cookies look expired.
    this.scheduleAuthRefresh(Math.max(this.getNextAuthRefreshDelayMs() ?? 0, AUTH_REFRESH_RETRY_MS));
    this.#events.onStatusChanged();
  }

  #clearAuthRefreshTimer(): void {
    if (this.#authRefreshTimer) clearTimeout(this.#authRefreshTimer);
    this.#authRefreshTimer = null;
  }
}

export const refreshSession = ({ deviceId, credential }: RemoteSignIn['credential']) =>
  callService('/api/auth/desktop/refresh-session', { body: { deviceId, credential } });

function isDefinitiveDeviceCredentialFailure(message: string): boolean {
  const text = message.toLowerCase();
  return DEFINITIVE_FAILURES.some((failure) => text.includes(failure));
}
