// The host's requests to the service before, during and after a sign-in with the browser.
import { hostname } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { readRefusalSentence } from '@/lib/utils/refusal';
import { getRemoteApiBaseUrl } from '../configuration';
import type { RemoteSignIn } from '../store/remote-sign-in';
import { callService, formatApiError } from './service-call';
import { parseSignIn } from './service-response';

/** A sign-in that the host has announced to the service. */
export interface LoginIntent {
  readonly intentId: string;
  /** Proves that a request comes from the host that began the sign-in. Never passed to the browser. */
  readonly nonce: string;
  /** For the page in the browser, and for cancelling the sign-in. */
  readonly browserToken: string;
  /** By this machine's clock; null when the service gives no expiry time. */
  readonly expiresAt: number | null;
}

export type LoginIntentStatus = 'pending' | 'completed' | 'canceled';

export type SignInCancelReason =
  'continue-as-guest' | 'desktop-sign-out' | 'desktop-auth-revoked' | 'desktop-sign-in-failed';

/** The browser is never opened with less time left than this. */
export const PREWARM_INTENT_EXPIRY_SAFETY_MS = 120_000;

export const isFresh = ({ expiresAt }: LoginIntent): boolean =>
  expiresAt === null || Date.now() + PREWARM_INTENT_EXPIRY_SAFETY_MS < expiresAt;

const PLATFORMS: Readonly<Partial<Record<NodeJS.Platform, string>>> = {
  darwin: 'macos',
  win32: 'windows',
  linux: 'linux',
};

const getDesktopPlatform = (): string => PLATFORMS[process.platform] ?? 'unknown';

const describeDevice = () => ({
  deviceName: `${hostname() || 'Desktop'} (${process.platform})`,
  platform: getDesktopPlatform(),
});

export async function createDesktopLoginIntent(): Promise<LoginIntent> {
  const response = await callService('/api/auth/desktop/login-intent', { body: describeDevice() });
  if (!response.ok) throw new Error(formatApiError(response, 'Failed to start Desktop sign in'));
  const { intentId, nonce, browserToken, expiresAt } = response.data;
  if (typeof intentId !== 'string' || typeof nonce !== 'string' || typeof browserToken !== 'string') {
    throw new Error('Desktop sign in intent response was invalid');
  }
  return { intentId, nonce, browserToken, expiresAt: toLocalTime(expiresAt, response.headers.get('date')) };
}

/** Corrects the difference between the two clocks: it may be hours, while an intent lasts only minutes. */
function toLocalTime(expiresAt: unknown, serviceTime: string | null): number | null {
  const end = typeof expiresAt === 'string' ? Date.parse(expiresAt) : Number.NaN;
  if (Number.isNaN(end)) return null;
  const now = Date.now();
  return end - (Date.parse(serviceTime ?? '') || now) + now;
}

/** Returns the URL of the sign-in page. The token is in the fragment, which browsers don't send to servers. */
export function getBrowserLoginUrl({ intentId, browserToken }: LoginIntent, authMode: 'signin' | 'signup'): string {
  const url = new URL('/desktop', getRemoteApiBaseUrl());
  url.search = new URLSearchParams({ desktopLoginIntent: intentId, authMode }).toString();
  url.hash = new URLSearchParams({ desktopLoginToken: browserToken }).toString();
  return url.href;
}

/** Also resolves to "pending" when the service is down or limits requests: the next request may succeed. */
export async function getDesktopLoginIntentStatus({ intentId, nonce }: LoginIntent): Promise<LoginIntentStatus> {
  const path = '/api/auth/desktop/login-intent-status';
  const response = await callService(path, { body: { intentId, nonce } }).catch(() => null);
  if (response?.status === 404) {
    throw new Error(readRefusalSentence(response.data) ?? 'Desktop login intent status check failed');
  }
  if (!response?.ok) return 'pending';
  const { status } = response.data;
  return status === 'completed' || status === 'canceled' ? status : 'pending';
}

/** The statuses with which proxies and firewalls limit requests. */
const LIMIT_STATUSES = [429, 503];
const LIMIT_RETRY_MS = 1500;

/** Registers this installation as a device of the user who has signed in. The service allows it once per intent. */
export async function registerDeviceFromCompletedIntent(
  { intentId, nonce }: LoginIntent,
  deviceFingerprint: string,
  signal: AbortSignal,
): Promise<RemoteSignIn> {
  const body = { intentId, nonce, ...describeDevice(), deviceFingerprint };
  const register = () => callService('/api/auth/desktop/register-device-from-intent', { body });
  const deadline = Date.now() + PREWARM_INTENT_EXPIRY_SAFETY_MS;
  let response = await register();
  // If requests are limited, the status check has just used up the limit.
  while (LIMIT_STATUSES.includes(response.status) && Date.now() < deadline) {
    await wait(LIMIT_RETRY_MS, null, { signal });
    response = await register();
  }
  if (!response.ok) throw new Error(readRefusalSentence(response.data) ?? 'Desktop browser sign in failed');
  return parseSignIn(response.data, response.headers);
}

/** Never rejects: an intent that can't be cancelled expires by itself. */
export async function cancelDesktopLoginIntent(
  { intentId, browserToken }: LoginIntent,
  reason: SignInCancelReason,
): Promise<void> {
  const body = { intentId, browserToken, reason };
  await callService('/api/auth/desktop/cancel-login-intent', { body }).catch(() => {});
}
