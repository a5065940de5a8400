// Who is signed in, and with which remote service. The sign-in determines the owner of each record.
import {
  type DesktopAuthState,
  type DesktopUser,
  type StorageNamespace,
  toStorageNamespace,
} from '@/desktop/shared/status';
import { isRecord, textOrNull } from '@/lib/utils/records';
import { normalizeBaseUrl } from '../configuration';
import type { Settings } from './settings';
import { parseStored } from './stored-json';

const MODE_KEY = 'auth_mode';
const USER_KEY = 'auth_user';
const BASE_URL_KEY = 'remote_api_base_url';

/** Throws when the account was switched during the work, so that no record ends up with another owner. */
export function assertExpectedNamespace(expected: StorageNamespace | null | undefined, actual: StorageNamespace): void {
  if (expected && expected !== actual) throw new Error('Desktop account changed during sync');
}

export class Account {
  readonly #settings: Settings;

  constructor(settings: Settings) {
    this.#settings = settings;
  }

  state(): DesktopAuthState {
    const mode = this.#settings.get(MODE_KEY);
    if (mode === 'signed-in') return { mode, user: readUser(this.#settings.get(USER_KEY)) };
    return { mode: mode === 'guest' ? mode : 'unknown', user: null };
  }

  namespace(): StorageNamespace {
    return toStorageNamespace(this.state());
  }

  continueAsGuest(): void {
    this.#settings.set(MODE_KEY, 'guest');
  }

  signIn({ id, email, name }: DesktopUser): void {
    this.#settings.set(MODE_KEY, 'signed-in');
    this.#settings.set(USER_KEY, JSON.stringify({ id, email, name }));
  }

  signOut(): void {
    this.#settings.set(MODE_KEY, 'unknown');
    this.#settings.set(USER_KEY, 'null');
  }

  remoteApiBaseUrl(): string | null {
    return this.#settings.get(BASE_URL_KEY);
  }

  setRemoteApiBaseUrl(baseUrl: string): void {
    this.#settings.set(BASE_URL_KEY, normalizeBaseUrl(baseUrl));
  }
}

function readUser(stored: string | null): DesktopUser | null {
  const user = parseStored<unknown>(stored);
  if (!isRecord(user) || typeof user.id !== 'string') return null;
  return { id: user.id, email: textOrNull(user.email), name: textOrNull(user.name) };
}
