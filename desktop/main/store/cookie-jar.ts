// The remote service's cookies: the signed-in user's session.
import { isRecord, numberOrNull } from '@/lib/utils/records';
import { isCookieExpired, now, type StoredCookie, splitSetCookieHeader } from '../storage-helpers';
import type { SensitiveSettings } from './sensitive-settings';
import { parseStored } from './stored-json';

const COOKIES_KEY = 'remote_session_cookies';

export function parseSetCookie(raw: string, defaultDomain: string): StoredCookie | null {
  const [pair = '', ...attributes] = raw.split(';').map((piece) => piece.trim());
  const [name, value] = splitPair(pair);
  if (!name || !pair.includes('=')) return null;
  let cookie: StoredCookie = { name, value, domain: defaultDomain, path: '/', expiresAt: null };
  for (const attribute of attributes) cookie = { ...cookie, ...parseAttribute(attribute) };
  return cookie;
}

function parseAttribute(attribute: string): Partial<StoredCookie> {
  const [key, value] = splitPair(attribute);
  if (!value) return {};
  switch (key.toLowerCase()) {
    case 'domain':
      return { domain: value.replace(/^\./, '') };
    case 'path':
      return { path: value };
    case 'expires':
      return { expiresAt: finiteOrNull(Date.parse(value)) };
    case 'max-age':
      return { expiresAt: finiteOrNull(now() + Number(value) * 1000) };
    default:
      return {};
  }
}

/** The value may contain further equals signs. */
function splitPair(text: string): [name: string, value: string] {
  const [name = '', ...rest] = text.split('=');
  return [name, rest.join('=')];
}

const finiteOrNull = (time: number) => (Number.isFinite(time) ? time : null);

const identify = ({ name, domain, path }: StoredCookie) => `${name};${domain};${path}`;

export class CookieJar {
  readonly #sensitive: SensitiveSettings;

  constructor(sensitive: SensitiveSettings) {
    this.#sensitive = sensitive;
  }

  /** Includes expired cookies. */
  list(): StoredCookie[] {
    const stored = parseStored<unknown>(this.#sensitive.get(COOKIES_KEY));
    return Array.isArray(stored) ? stored.flatMap(readCookie) : [];
  }

  /** Stores the cookies from a response's `Set-Cookie` headers. */
  merge(headers: readonly string[], defaultDomain: string): void {
    const cookies = new Map(this.#listUnexpired().map((cookie) => [identify(cookie), cookie]));
    for (const raw of headers.flatMap(splitSetCookieHeader)) {
      const cookie = parseSetCookie(raw, defaultDomain);
      if (!cookie) continue;
      if (isCookieExpired(cookie) || cookie.value === '') cookies.delete(identify(cookie));
      else cookies.set(identify(cookie), cookie);
    }
    this.#store([...cookies.values()]);
  }

  /** Returns false when every given cookie has expired, which empties the jar. */
  replace(cookies: readonly StoredCookie[]): boolean {
    const unexpired = cookies.filter((cookie) => !isCookieExpired(cookie));
    if (unexpired.length > 0) this.#store(unexpired);
    else this.clear();
    return unexpired.length > 0;
  }

  clear(): void {
    this.#sensitive.delete(COOKIES_KEY);
  }

  header(): string | null {
    return (
      this.#listUnexpired()
        .map(({ name, value }) => `${name}=${value}`)
        .join('; ') || null
    );
  }

  /** The earliest expiry time among the session cookies, or among all cookies when none has "session" in its name. */
  sessionExpiresAt(): number | null {
    const unexpired = this.#listUnexpired();
    const session = unexpired.filter(({ name }) => name.toLowerCase().includes('session'));
    const ends = (session.length > 0 ? session : unexpired).flatMap(({ expiresAt }) => expiresAt ?? []);
    return ends.length > 0 ? Math.min(...ends) : null;
  }

  #listUnexpired(): StoredCookie[] {
    return this.list().filter((cookie) => !isCookieExpired(cookie));
  }

  #store(cookies: readonly StoredCookie[]): void {
    this.#sensitive.set(COOKIES_KEY, JSON.stringify(cookies));
  }
}

function readCookie(value: unknown): StoredCookie[] {
  if (!isRecord(value)) return [];
  const { name, value: text, domain, path, expiresAt } = value;
  if (typeof name !== 'string' || typeof text !== 'string') return [];
  if (typeof domain !== 'string' || typeof path !== 'string') return [];
  return [{ name, value: text, domain, path, expiresAt: numberOrNull(expiresAt) }];
}
