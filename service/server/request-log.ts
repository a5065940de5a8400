// Records requests for tests, without cookies, passwords and credentials.
import type { IncomingHttpHeaders } from 'node:http';
import { isRecord } from '@/lib/utils/records';

export interface LoggedRequest {
  readonly method: string;
  readonly path: string;
  readonly query: Readonly<Record<string, string>>;
  readonly headers: Readonly<Record<string, string>>;
  /** Set for JSON requests only. */
  readonly body?: unknown;
}

const LIMIT = 5000;
const SECRET_HEADERS = new Set(['cookie', 'authorization', 'x-agent-auth', 'x-captcha-response']);
const SECRET_FIELDS = new Set([
  'credential',
  'password',
  'currentPassword',
  'newPassword',
  'browserToken',
  'nonce',
  'handoffToken',
]);

export class RequestLog {
  private entries: LoggedRequest[] = [];

  add(method: string, { pathname, searchParams }: URL, headers: IncomingHttpHeaders, body: Buffer): void {
    const json = headers['content-type']?.startsWith('application/json') ? readJson(body) : undefined;
    this.entries.push({
      method,
      path: pathname,
      query: Object.fromEntries([...searchParams].filter(([name]) => name !== 'handoff')),
      headers: Object.fromEntries(
        Object.entries(headers).flatMap(([name, value]) =>
          value === undefined || SECRET_HEADERS.has(name) ? [] : [[name, String(value)]],
        ),
      ),
      ...(json !== undefined && { body: json }),
    });
    if (this.entries.length > LIMIT) this.entries = this.entries.slice(-LIMIT / 2);
  }

  clear(): void {
    this.entries = [];
  }

  list(path?: string): LoggedRequest[] {
    return this.entries.filter((entry) => path === undefined || entry.path === path);
  }
}

function readJson(body: Buffer): unknown {
  try {
    const value: unknown = JSON.parse(body.toString('utf8'));
    return isRecord(value)
      ? Object.fromEntries(Object.entries(value).filter(([name]) => !SECRET_FIELDS.has(name)))
      : value;
  } catch {
    return undefined;
  }
}
