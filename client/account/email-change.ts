/** Checks before an account's e-mail address is changed. Each resolves to the reason against the change, or to null. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord, toText } from '@/lib/utils/records';

/** The page of the web site to which the link in the e-mail finally leads. */
export const EMAIL_VERIFIED_PATH = '/auth/verify-result?status=success';

/** Reasons that pages show in the user's language. */
export const EMAIL_IN_USE = 'This email is already in use';
export const WRONG_PASSWORD = 'Incorrect password';

export async function findEmailError(email: string): Promise<string | null> {
  const failure = 'Failed to check email availability';
  const result = await requestCheck('/api/user/check-email', { email });
  if (!result) return failure;
  if (result.error) return toText(result.error) || failure;
  if (result.available === true) return null;
  return toText(result.message) || (result.available === false ? 'Email not available' : failure);
}

export async function findPasswordError(password: string): Promise<string | null> {
  const failure = 'Failed to verify password';
  const result = await requestCheck('/api/user/verify-password', { password });
  if (!result) return failure;
  if (result.error) return toText(result.error) || failure;
  if (result.valid === true) return null;
  return result.valid === false ? WRONG_PASSWORD : failure;
}

/** Resolves to the response's fields, whatever its status, or to null when there is no valid response. */
async function requestCheck(path: string, body: object): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const response = await universalFetch(path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    });
    const data: unknown = await response.json();
    return isRecord(data) ? data : null;
  } catch (error) {
    console.warn(`Failed to request ${path}:`, error);
    return null;
  }
}
