// A request in the form in which a route's handler gets it.
import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import { isRecord } from '@/lib/utils/records';
import type { Account } from '../state/accounts';
import type { ServiceState } from '../state/service-state';
import type { Session } from '../state/sessions';
import { Fields } from './fields';
import { badRequest, Refusal } from './refusal';

export interface Call {
  readonly state: ServiceState;
  readonly method: string;
  readonly path: string;
  readonly query: Fields;
  /** The values of the parameters in the route's path, such as `:id`. */
  readonly params: Readonly<Record<string, string>>;
  readonly headers: IncomingHttpHeaders;
  readonly body: Buffer;
  /** Aborts when the client disconnects before the response is complete. */
  readonly signal: AbortSignal;
  readonly session: Session | null;
}

export interface SignedInCall extends Call {
  readonly session: Session;
  readonly account: Account;
}

/** The return value of handlers for which JSON with status 200 isn't enough. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array | Readable,
    readonly headers: Readonly<Record<string, string | readonly string[]>>,
    readonly status = 200,
  ) {}
}

export const OK = { success: true } as const;

export const json = (value: unknown, headers: Readonly<Record<string, string | readonly string[]>> = {}): Reply =>
  new Reply(JSON.stringify(value), { 'Content-Type': 'application/json', ...headers });

export function readFields({ body }: Call): Fields {
  if (body.length === 0) return new Fields({});
  let value: unknown;
  try {
    value = JSON.parse(body.toString('utf8'));
  } catch {
    throw badRequest('The request is not valid JSON.');
  }
  if (!isRecord(value)) throw badRequest('The request must be a JSON object.');
  return new Fields(value);
}

/** Prevents cross-site request forgery: other sites can post forms and plain text, but not JSON. */
export function readJsonOnly(call: Call): Fields {
  if (!call.headers['content-type']?.startsWith('application/json')) {
    throw new Refusal(415, 'Only JSON is accepted here.');
  }
  return readFields(call);
}

export interface SentForm {
  readonly fields: Fields;
  readonly files: ReadonlyMap<string, { readonly name: string; readonly bytes: Buffer }>;
}

export async function readForm({ body, headers }: Call): Promise<SentForm> {
  const form = await new Response(new Uint8Array(body), { headers: { 'Content-Type': headers['content-type'] ?? '' } })
    .formData()
    .catch(() => {
      throw badRequest('The request is not a valid form.');
    });
  const texts: Record<string, string> = {};
  const files = new Map<string, { name: string; bytes: Buffer }>();
  for (const [name, value] of form) {
    if (typeof value === 'string') texts[name] = value;
    else files.set(name, { name: value.name, bytes: Buffer.from(await value.arrayBuffer()) });
  }
  return { fields: new Fields(texts), files };
}
