/** Stores whether the user has completed the tutorial: on this device, and for signed-in users also in the account. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { postUserPreferences } from '@/lib/preferences/server-preferences';
import { USER_PREFERENCE_NAMES } from '@/lib/preferences/user-preferences';
import { isRecord } from '@/lib/utils/records';

/**
 * Raising this shows the tutorial again: a stored 1 no longer equals 2.
 */
export const TUTORIAL_VERSION = 1;

interface TutorialCompletion {
  /**
   * Null means not completed, which is also what a reset in the account stores.
   */
  readonly completedVersion: number | null;
  /** Milliseconds since 1970. */
  readonly completedAt: number | null;
}

const STORAGE_KEY = 'glimbra-tutorial-state';

/**
 * A function, so that each save gets the current time.
 */
const createCompletion = (): TutorialCompletion => ({ completedVersion: TUTORIAL_VERSION, completedAt: Date.now() });

/**
 * Compares for equality, so any other stored version, a missing one or unreadable storage shows
 * the tutorial.
 */
export function shouldShowTutorial(): boolean {
  return readCompletedVersion() !== TUTORIAL_VERSION;
}

export function readCompletedVersion(): number | null {
  try {
    return parseCompletedVersion(localStorage.getItem(STORAGE_KEY));
  } catch (error) {
    console.warn('[Tutorial] Failed to load tutorial state from localStorage', error);
    return null;
  }
}

export function saveTutorialCompletion(): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(createCompletion()));
  } catch (error) {
    console.warn('[Tutorial] Failed to save tutorial completion state', error);
  }
}

/** Resets the state on this device only. `resetCloudCompletion` resets the account's. */
export function resetTutorialState(): void {
  try {
    localStorage.removeItem(STORAGE_KEY);
  } catch (error) {
    console.warn('[Tutorial] Failed to reset tutorial state', error);
  }
}

/**
 * Null stands for not completed as well as for a failed request, so callers can't tell the two
 * apart. It doesn't reject.
 */
export async function readCloudCompletedVersion(): Promise<number | null> {
  try {
    const response = await universalFetch('/api/user/preferences');
    if (!response.ok) return null;
    const body: unknown = await response.json();
    // Thrown only to reach the catch below, which logs it and returns null.
    if (!isRecord(body) || !isRecord(body.preferences)) throw new Error('The response has no preferences');
    // The account holds the completion as JSON text, the same form as in localStorage, so one
    // parser serves both.
    const text = body.preferences[USER_PREFERENCE_NAMES.TUTORIAL_COMPLETED];
    return typeof text === 'string' ? parseCompletedVersion(text) : null;
  } catch (error) {
    console.warn('[Tutorial] Failed to fetch tutorial state from cloud', error);
    return null;
  }
}

export function saveCloudCompletion(): Promise<void> {
  return writeCloud(createCompletion(), '[Tutorial] Failed to save tutorial completion to cloud');
}

export function resetCloudCompletion(): Promise<void> {
  // Overwrites the account's value instead of deleting it. The parser reads it back as null
  // because `completedVersion` isn't a number.
  const nothing = { completedVersion: null, completedAt: null };
  return writeCloud(nothing, '[Tutorial] Failed to reset tutorial state in cloud');
}

/** `postUserPreferences` keeps values that couldn't be sent, and sends them later. */
async function writeCloud(completion: TutorialCompletion, failure: string): Promise<void> {
  try {
    const isSaved = await postUserPreferences({
      preferenceName: USER_PREFERENCE_NAMES.TUTORIAL_COMPLETED,
      preferenceValue: JSON.stringify(completion),
    });
    // Joins the path of a rejected request, so both end in the caller's warning and the promise
    // still resolves.
    if (!isSaved) throw new Error('The preference was not saved');
  } catch (error) {
    console.warn(failure, error);
  }
}

/**
 * Missing text becomes 'null' and yields null. Malformed JSON throws, so callers must run this
 * inside their try blocks.
 */
function parseCompletedVersion(text: string | null): number | null {
  const completion: unknown = JSON.parse(text ?? 'null');
  return isRecord(completion) && typeof completion.completedVersion === 'number' ? completion.completedVersion : null;
}
