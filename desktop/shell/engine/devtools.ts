// A DevTools protocol connection to one browser over its pipe: JSON messages, each terminated by a zero byte.
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import type { Unsubscribe } from '../types';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** Commands and events of the browser itself, or of one page. */
export interface DevToolsSession {
  /** Rejects with the browser's error message, or with `BrowserEnded` when the browser exits before it responds. */
  send<Name extends keyof Commands>(
    method: Name,
    ...params: Commands[Name]['paramsType']
  ): Promise<Commands[Name]['returnType']>;
  on<Name extends keyof Events>(event: Name, listener: (...params: Events[Name]) => void): Unsubscribe;
}

interface Message {
  readonly id?: number;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
  readonly method?: string;
  readonly params?: unknown;
  readonly sessionId?: string;
}

interface PendingCommand {
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

const BROWSER_SESSION = '';

/** The error of commands that get no response because the pipe to the browser has closed. */
export class BrowserEnded extends Error {
  constructor() {
    super('The browser has exited.');
  }
}

export class DevTools implements DevToolsSession {
  readonly #pendingCommands = new Map<number, PendingCommand>();
  readonly #listeners = new Map<string, Set<{ readonly listener: (...params: never) => void }>>();
  #lastId = 0;
  #isClosed = false;

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
  ) {
    toBrowser.on('error', () => this.#close());
    fromBrowser.on('error', () => this.#close());
    fromBrowser.on('close', () => this.#close());
    let parts: Buffer[] = [];
    fromBrowser.on('data', (chunk: Buffer) => {
      let rest = chunk;
      for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
        const text = Buffer.concat([...parts, rest.subarray(0, end)]).toString();
        parts = [];
        rest = rest.subarray(end + 1);
        this.#receive(JSON.parse(text));
      }
      if (rest.length > 0) parts.push(rest);
    });
  }

  send<Name extends keyof Commands>(method: Name, ...params: Commands[Name]['paramsType']) {
    return this.#send(BROWSER_SESSION, method, params);
  }

  on<Name extends keyof Events>(event: Name, listener: (...params: Events[Name]) => void): Unsubscribe {
    return this.#on(BROWSER_SESSION, event, listener);
  }

  /** The session of a page, worker or frame, by the id from `Target.attachToTarget`. */
  session(sessionId: string): DevToolsSession {
    return {
      send: (method, ...params) => this.#send(sessionId, method, params),
      on: (event, listener) => this.#on(sessionId, event, listener),
    };
  }

  #send<Name extends keyof Commands>(sessionId: string, method: Name, params: Commands[Name]['paramsType']) {
    return new Promise<Commands[Name]['returnType']>((resolve, reject) => {
      if (this.#isClosed) return reject(new BrowserEnded());
      const id = ++this.#lastId;
      this.#pendingCommands.set(id, { resolve, reject });
      const message = { id, method, params: params[0], sessionId: sessionId || undefined };
      this.toBrowser.write(`${JSON.stringify(message)}\0`);
    });
  }

  #on<Name extends keyof Events>(sessionId: string, event: Name, listener: (...params: Events[Name]) => void) {
    const key = `${sessionId} ${event}`;
    const registration = { listener };
    const registrations = this.#listeners.get(key) ?? new Set();
    this.#listeners.set(key, registrations.add(registration));
    return () => {
      registrations.delete(registration);
    };
  }

  #receive({ id, error, result, method, params, sessionId = BROWSER_SESSION }: Message): void {
    if (id === undefined) {
      for (const { listener } of [...(this.#listeners.get(`${sessionId} ${method}`) ?? [])]) {
        Reflect.apply(listener, undefined, [params]);
      }
      return;
    }
    const command = this.#pendingCommands.get(id);
    this.#pendingCommands.delete(id);
    if (error) command?.reject(new Error(error.message));
    else if (command) Reflect.apply(command.resolve, undefined, [result]);
  }

  #close(): void {
    this.#isClosed = true;
    for (const { reject } of this.#pendingCommands.values()) reject(new BrowserEnded());
    this.#pendingCommands.clear();
  }
}
