// The service's side of a sign-in by the browser: what the host asks before, while and after the user is there.
import { hostname } from 'node:os';
import { readRefusalSentence } from '@/lib/utils/refusal';
import { getRemoteApiBaseUrl } from '../configuration';
import type { RemoteSignIn } from '../store/remote-sign-in';
import { parseSignIn } from './service-answer';
import { callService, formatApiError } from './service-call';

/** A sign-in that the service expects. */
export interface LoginIntent {
  readonly intentId: string;
  /** Proves that a question comes from who began the sign-in. Never leaves for the browser. */
  readonly nonce: string;
  /** Goes to the browser's page only. */
  readonly browserToken: string;
  /** By this machine's clock; null when the service names no end. */
  readonly expiresAt: number | null;
}

export type LoginIntentStatus = 'pending' | 'completed' | 'canceled';

export type SignInCancelReason =
  'continue-as-guest' | 'desktop-sign-out' | 'desktop-auth-revoked' | 'desktop-sign-in-failed';

/** Nobody is sent to the browser with less time than this. */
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
  const answer = await callService('/api/auth/desktop/login-intent', { body: describeDevice() });
  if (!answer.ok) throw new Error(formatApiError(answer, 'Failed to start Desktop sign in'));
  const { intentId, nonce, browserToken, expiresAt } = answer.data;
  if (typeof intentId !== 'string' || typeof nonce !== 'string' || typeof browserToken !== 'string') {
    throw new Error('Desktop sign in intent response was invalid');
  }
  return { intentId, nonce, browserToken, expiresAt: toLocalTime(expiresAt, answer.headers.get('date')) };
}

/** The two clocks may be hours apart, and an intent only lasts for minutes. */
function toLocalTime(expiresAt: unknown, serviceTime: string | null): number | null {
  const end = typeof expiresAt === 'string' ? Date.parse(expiresAt) : Number.NaN;
  if (Number.isNaN(end)) return null;
  const now = Date.now();
  return end - (Date.parse(serviceTime ?? '') || now) + now;
}

/** The page on which the user signs in. What stands behind the # isn't sent to any server. */
export function getBrowserLoginUrl({ intentId, browserToken }: LoginIntent, authMode: 'signin' | 'signup'): string {
  const url = new URL('/desktop', getRemoteApiBaseUrl());
  url.search = new URLSearchParams({ desktopLoginIntent: intentId, authMode }).toString();
  url.hash = new URLSearchParams({ desktopLoginToken: browserToken }).toString();
  return url.href;
}

/** Pending also when the service is out of order: it may be back by the next question. */
export async function getDesktopLoginIntentStatus({ intentId, nonce }: LoginIntent): Promise<LoginIntentStatus> {
  const path = '/api/auth/desktop/login-intent-status';
  const answer = await callService(path, { body: { intentId, nonce } }).catch(() => null);
  if (!answer || answer.status >= 500) return 'pending';
  if (!answer.ok) throw new Error(readRefusalSentence(answer.data) ?? 'Desktop login intent status check failed');
  const { status } = answer.data;
  return status === 'completed' || status === 'canceled' ? status : 'pending';
}

/** Makes this installation a device of the user who has signed in. The service does it once for each intent. */
export async function registerDeviceFromCompletedIntent(
  { intentId, nonce }: LoginIntent,
  deviceFingerprint: string,
): Promise<RemoteSignIn> {
  const answer = await callService('/api/auth/desktop/register-device-from-intent', {
    body: { intentId, nonce, ...describeDevice(), deviceFingerprint },
  });
  if (!answer.ok) throw new Error(readRefusalSentence(answer.data) ?? 'Desktop browser sign in failed');
  return parseSignIn(answer.data, answer.headers);
}

/** Never fails: an intent that the service doesn't hear of any more ends by itself. */
export async function cancelDesktopLoginIntent(
  { intentId, browserToken }: LoginIntent,
  reason: SignInCancelReason,
): Promise<void> {
  const body = { intentId, browserToken, reason };
  await callService('/api/auth/desktop/cancel-login-intent', { body }).catch(() => {});
}
