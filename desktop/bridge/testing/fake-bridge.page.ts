/**
 * A fake host for page tests. One line installs it, and it is removed after the test:
 *
 *   const host = installFakeBridge({ 'materials.list': [sampleMaterial()] });
 *   host.respond('materials.rename', (id, displayName) => sampleMaterial({ id, displayName }));
 *   host.send('app.onStatusUpdated', sampleStatus({ userId: 'user_1' }));
 *   expect(host.calls('materials.rename')).toEqual([['mat_1', 'Rocket']]);
 *
 * Pages get the real bridge object. Everything that crosses it is copied, as on the way to the real host.
 */
import { onTestFinished } from 'vitest';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { BRIDGE_TABLE } from '@/desktop/shared/channels';
import type {
  CallOperation,
  EventOperation,
  MessageOperation,
  Operation,
  RequestOperation,
} from '@/desktop/shared/operations';
import type { PageTransport } from '@/desktop/shell/page/transport.page';
import { createBridge } from '../create-bridge.page';

type Table = typeof BRIDGE_TABLE;

/** Names such as "materials.list". */
type NameOf<Kind extends Operation['kind']> = {
  [Group in keyof Table]: {
    [Name in keyof Table[Group] & string]: Table[Group][Name] extends { kind: Kind } ? `${Group}.${Name}` : never;
  }[keyof Table[Group] & string];
}[keyof Table];

type OperationOf<Name> = Name extends `${infer Group extends keyof Table}.${infer Operation}`
  ? Operation extends keyof Table[Group]
    ? Table[Group][Operation]
    : never
  : never;

type CallOf<Name> =
  OperationOf<Name> extends CallOperation<string, infer Call, infer _>
    ? Call
    : OperationOf<Name> extends MessageOperation<string, infer Message>
      ? (message: Message) => void
      : never;

type PayloadOf<Name> = OperationOf<Name> extends EventOperation<string, infer Payload> ? Payload : never;

type ResponseOf<Name> =
  | ReturnType<CallOf<Name>>
  | ((...args: Parameters<CallOf<Name>>) => ReturnType<CallOf<Name>> | Promise<ReturnType<CallOf<Name>>>);

type RequestOf<Name> =
  OperationOf<Name> extends RequestOperation<string, string, infer Handler, infer Response>
    ? { readonly message: Omit<Parameters<Handler>[0], 'id'>; readonly response: Response }
    : never;

export type FakeResponses = { readonly [Name in NameOf<'call'>]?: ResponseOf<Name> };

export interface FakeHost {
  readonly bridge: DesktopBridge;
  /** Sets the response to a call. A function is called with the page's arguments; if it throws, the call rejects. */
  respond<Name extends NameOf<'call'>>(name: Name, response: ResponseOf<Name>): void;
  /** The arguments of every call so far, without omitted ones at the end. */
  calls<Name extends NameOf<'call' | 'message'>>(name: Name): readonly Parameters<CallOf<Name>>[];
  /** The names of all calls and messages so far, in their order. */
  readonly log: readonly string[];
  send<Name extends NameOf<'event'>>(
    name: Name,
    ...payload: [PayloadOf<Name>] extends [undefined] ? [] : [payload: PayloadOf<Name>]
  ): void;
  /** Sends a request to the page's handler, and resolves to the response that the host would get. */
  request<Name extends NameOf<'request'>>(
    name: Name,
    message: RequestOf<Name>['message'],
  ): Promise<RequestOf<Name>['response']>;
  /** The number of handlers that the page has registered for an event or request. */
  listeners(name: NameOf<'event' | 'request'>): number;
}

/** Call it in a test or in `beforeEach`. Calls without a response reject with their name. */
export function installFakeBridge(responses: FakeResponses = {}): FakeHost {
  const host = createFakeHost(responses);
  Object.defineProperty(window, 'glimbra', { value: host.bridge, configurable: true, enumerable: true });
  onTestFinished(() => {
    Reflect.deleteProperty(window, 'glimbra');
  });
  return host;
}

const ROWS = Object.entries(BRIDGE_TABLE).flatMap(([group, operations]) =>
  Object.entries<Operation>(operations).map(([name, operation]) => ({ name: `${group}.${name}`, operation })),
);

function findRow(isWanted: (row: (typeof ROWS)[number]) => boolean) {
  const row = ROWS.find(isWanted);
  if (!row) throw new Error('The channel table has no such row');
  return row;
}

/** Responses for the notes that most pages read and write, but few tests are about. */
function createNotes(): FakeResponses {
  const notes = new Map<string, string | null>();
  return {
    'notes.read': (owner, name) => notes.get(`${owner} ${name}`) ?? null,
    'notes.write': (owner, name, text) => void notes.set(`${owner} ${name}`, text),
  };
}

function createFakeHost(initialResponses: FakeResponses): FakeHost {
  const responses = new Map<string, unknown>(Object.entries({ ...createNotes(), ...initialResponses }));
  const recorded: { readonly name: string; readonly args: readonly unknown[] }[] = [];
  const registrations: { readonly channel: string; readonly listener: (payload: unknown) => void }[] = [];
  const pendingRequests = new Map<string, (response: unknown) => void>();

  const record = (channel: string, message: unknown) => {
    const { name, operation } = findRow((row) => row.operation.channel === channel);
    const args = toArguments(operation, structuredClone(message));
    recorded.push({ name, args });
    return { name, args };
  };

  const transport: PageTransport = {
    async call(channel, message) {
      if (ROWS.some(({ operation }) => operation.kind === 'request' && operation.resultChannel === channel)) {
        const response = structuredClone(message) as { readonly id: string };
        return pendingRequests.get(response.id)?.(response);
      }
      const { name, args } = record(channel, message);
      if (!responses.has(name)) throw new Error(`${name} was not answered`);
      const response = responses.get(name);
      return structuredClone(typeof response === 'function' ? await response(...args) : response);
    },
    send: record,
    on(channel, listener) {
      const registration = { channel, listener };
      registrations.push(registration);
      return () => {
        const index = registrations.indexOf(registration);
        if (index >= 0) registrations.splice(index, 1);
      };
    },
  };

  const listenersOf = (name: string) => {
    const { channel } = findRow((row) => row.name === name).operation;
    return registrations.filter((registration) => registration.channel === channel);
  };
  const dispatch = (name: string, payload: unknown) => {
    for (const { listener } of listenersOf(name)) listener(structuredClone(payload));
  };

  return {
    bridge: createBridge(transport),
    respond: (name, response) => responses.set(name, response),
    // The channel table types the arguments of each call; a list of all calls can't.
    calls: <Name extends NameOf<'call' | 'message'>>(name: Name) =>
      recorded.filter((call) => call.name === name).map(({ args }) => args as Parameters<CallOf<Name>>),
    get log() {
      return recorded.map(({ name }) => name);
    },
    send: (name, ...payload) => dispatch(name, payload[0]),
    request: <Name extends NameOf<'request'>>(name: Name, message: RequestOf<Name>['message']) =>
      new Promise((resolve, reject) => {
        if (listenersOf(name).length === 0) return reject(new Error(`${name} has no handler`));
        const id = crypto.randomUUID();
        pendingRequests.set(id, (response) => resolve(response as RequestOf<Name>['response']));
        dispatch(name, { id, ...message });
      }),
    listeners: (name) => listenersOf(name).length,
  };
}

/** Recovers the arguments from which the page's function made the message. */
function toArguments(operation: Operation, message: unknown): readonly unknown[] {
  const form = operation.kind === 'call' ? operation.form : 'as-is';
  const args = typeof form === 'string' ? [message] : takeFields(form, Object.entries(message ?? {}));
  while (args.length > 0 && args.at(-1) === undefined) args.pop();
  return args;
}

function takeFields(fields: readonly string[], entries: readonly [string, unknown][]): unknown[] {
  const rest = entries.filter(([key]) => !fields.includes(key));
  return fields.map((field) => {
    if (!field.startsWith('...')) return entries.find(([key]) => key === field)?.[1];
    return rest.length > 0 ? Object.fromEntries(rest) : undefined;
  });
}
