/** Checks before an account's e-mail address is changed. Each resolves to the reason against the change, or to null. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord, toText } from '@/lib/utils/records';

/** The page of the web site to which the link in the e-mail finally leads. */
export const EMAIL_VERIFIED_PATH = '/auth/verify-result?status=success';

/** Reasons for which pages show a text of their own. */
export const EMAIL_IN_USE = 'This email is already in use';
export const WRONG_PASSWORD = 'Incorrect password';

export async function findEmailError(email: string): Promise<string | null> {
  const failure = 'Failed to check email availability';
  const answer = await ask('/api/user/check-email', { email });
  if (!answer) return failure;
  if (answer.error) return toText(answer.error) || failure;
  if (answer.available === true) return null;
  return toText(answer.message) || (answer.available === false ? 'Email not available' : failure);
}

export async function findPasswordError(password: string): Promise<string | null> {
  const failure = 'Failed to verify password';
  const answer = await ask('/api/user/verify-password', { password });
  if (!answer) return failure;
  if (answer.error) return toText(answer.error) || failure;
  if (answer.valid === true) return null;
  return answer.valid === false ? WRONG_PASSWORD : failure;
}

/** Resolves to the response's fields, whatever its status, or to null when there is no valid response. */
async function ask(path: string, body: object): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const response = await universalFetch(path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    });
    const answer: unknown = await response.json();
    return isRecord(answer) ? answer : null;
  } catch (error) {
    console.warn(`Failed to ask ${path}:`, error);
    return null;
  }
}
