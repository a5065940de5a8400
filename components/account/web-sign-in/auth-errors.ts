import { describeError } from '@/lib/utils/describe-error';
import { isRecord } from '@/lib/utils/records';

/** Parts of errors that users can fix themselves. After any other error, they are offered help. */
const EXPECTED_AUTH_ERROR_FRAGMENTS = [
  'invalid email or password',
  'user already exists',
  'email already in use',
  'password',
  'email',
  'credentials',
  'terms',
  'invitation',
  'security check',
] as const;

export function isExpectedAuthError(message: string): boolean {
  const text = message.toLowerCase();
  return EXPECTED_AUTH_ERROR_FRAGMENTS.some((fragment) => text.includes(fragment));
}

const CANCEL_CODES = ['CANCEL', 'ABORT', 'CEREMONY_ABORTED', 'NOT_ALLOWED'] as const;
const CANCEL_NAMES: readonly string[] = ['ABORTERROR', 'NOTALLOWEDERROR'];
const CANCEL_TEXTS = ['cancelled', 'canceled', 'operation either timed out or was not allowed'] as const;

/** Whether the user has cancelled, which browsers and services report in many ways. */
export function isAuthCancellation(error: unknown): boolean {
  const { code, name, message } = isRecord(error) ? error : {};
  const upper = (value: unknown) => (typeof value === 'string' ? value.toUpperCase() : '');
  if (CANCEL_CODES.some((part) => upper(code).includes(part)) || CANCEL_NAMES.includes(upper(name))) return true;
  const text = (typeof message === 'string' ? message : describeError(error)).toLowerCase();
  return CANCEL_TEXTS.some((part) => text.includes(part));
}
