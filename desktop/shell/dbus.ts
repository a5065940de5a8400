// A small client for D-Bus, the message bus of Linux desktops: calls, signals, and objects for other programs.
import {
  DBusError,
  Message,
  type MessageBus,
  MessageFlag,
  MessageType,
  sessionBus,
  systemBus,
  type Variant,
} from '@jellybrick/dbus-next';
import { PendingRequests } from './pending-requests';
import type { Unsubscribe } from './types';

/** A bus that accepts the connection, but sends no greeting within this time, counts as missing. */
const CONNECT_TIMEOUT_MS = 3000;

const DAEMON = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

export interface MethodCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly signature?: string;
  readonly body?: readonly unknown[];
}

export interface SignalSource {
  /** The bus delivers only signals from the owner of this name. */
  readonly sender: string;
  readonly path?: string;
  readonly interface: string;
  readonly member: string;
  readonly firstArgument?: string;
}

export interface Reply {
  readonly signature: string;
  readonly body: readonly unknown[];
}

/** An interface of an object that the application offers on the bus. */
export interface ServedInterface {
  readonly properties: () => Readonly<Record<string, Variant>>;
  /** When a method throws, the caller receives the error's message. */
  readonly methods: Readonly<Record<string, (body: readonly unknown[], caller: string) => Reply | undefined>>;
}

export class Bus {
  readonly #bus: MessageBus;
  /** Rejects pending calls when the connection ends, which the package doesn't do. */
  readonly #calls = new PendingRequests();
  #isClosed = false;

  private constructor(bus: MessageBus) {
    this.#bus = bus;
    const emitter: NodeJS.EventEmitter = bus; // the package's types lack the error event
    emitter.on('error', (error: Error) => this.#calls.end(error));
    // Messages still arrive while the connection is closing, and replying to them would fail.
    bus.addMethodHandler(() => this.#isClosed);
  }

  /** Resolves to null when there is no such bus. */
  static async connect(which: 'session' | 'system'): Promise<Bus | null> {
    const raw = which === 'session' ? sessionBus() : systemBus();
    const bus = new Bus(raw);
    const timeout = setTimeout(() => bus.#calls.end(new Error('D-Bus isn’t responding.')), CONNECT_TIMEOUT_MS);
    try {
      await bus.#calls.wait(new Promise((resolve) => raw.once('connect', () => resolve(null))));
      return bus;
    } catch {
      raw.disconnect();
      return null;
    } finally {
      clearTimeout(timeout);
    }
  }

  /** The connection's unique name on the bus. */
  get name(): string {
    return this.#bus.name ?? '';
  }

  async call(call: MethodCall): Promise<readonly unknown[]> {
    const message = new Message({ ...call, body: [...(call.body ?? [])] });
    const reply = await this.#calls.wait(this.#bus.call(message));
    return reply?.body ?? [];
  }

  async listen(source: SignalSource, listener: (body: readonly unknown[]) => void): Promise<Unsubscribe> {
    const onMessage = (message: Message) => {
      if (message.type !== MessageType.SIGNAL || this.#isClosed) return;
      if (message.interface !== source.interface || message.member !== source.member) return;
      if (source.path !== undefined && message.path !== source.path) return;
      if (source.firstArgument !== undefined && message.body[0] !== source.firstArgument) return;
      listener(message.body);
    };
    this.#bus.on('message', onMessage);
    await this.call({ ...DAEMON, member: 'AddMatch', signature: 's', body: [matchRule(source)] });
    return () => this.#bus.off('message', onMessage);
  }

  /** Resolves to the unique name of a well-known name's owner, or to null. Doesn't start the service. */
  async ownerOf(name: string): Promise<string | null> {
    try {
      const [owner] = await this.call({ ...DAEMON, member: 'GetNameOwner', signature: 's', body: [name] });
      return typeof owner === 'string' ? owner : null;
    } catch (error) {
      if (error instanceof DBusError) return null;
      throw error;
    }
  }

  /** Calls the listener whenever the name gets another owner, with null for none. */
  watchOwner(name: string, listener: (owner: string | null) => void): Promise<Unsubscribe> {
    const source = { sender: DAEMON.destination, interface: DAEMON.interface, member: 'NameOwnerChanged' };
    return this.listen({ ...source, firstArgument: name }, ([, , owner]) => {
      listener(typeof owner === 'string' && owner !== '' ? owner : null);
    });
  }

  serve(path: string, interfaces: Readonly<Record<string, ServedInterface>>): void {
    this.#bus.addMethodHandler((message) => {
      if (message.path !== path) return false;
      const reply = handleCall(message, interfaces);
      if (reply && !(message.flags & MessageFlag.NO_REPLY_EXPECTED)) this.#send(reply);
      return reply !== null;
    });
  }

  emit(path: string, interfaceName: string, member: string, signature = '', body: readonly unknown[] = []): void {
    this.#send(Message.newSignal(path, interfaceName, member, signature, [...body]));
  }

  /** A served method may close the connection before its reply is sent. */
  #send(message: Message): void {
    if (!this.#isClosed) this.#bus.send(message);
  }

  close(): void {
    this.#isClosed = true;
    this.#calls.end(new Error('The connection to D-Bus was closed.'));
    this.#bus.disconnect();
  }
}

function matchRule({ sender, path, interface: interfaceName, member, firstArgument }: SignalSource): string {
  const conditions = { type: 'signal', sender, path, interface: interfaceName, member, arg0: firstArgument };
  return Object.entries(conditions)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${key}='${value}'`)
    .join(',');
}

/** Returns null for calls to anything but the served interfaces. The package replies to those. */
function handleCall(message: Message, interfaces: Readonly<Record<string, ServedInterface>>): Message | null {
  try {
    const reply =
      message.interface === 'org.freedesktop.DBus.Properties'
        ? readProperties(message, interfaces)
        : callMethod(message, interfaces[message.interface]);
    return reply && Message.newMethodReturn(message, reply.signature, [...reply.body]);
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error);
    return Message.newError(message, 'org.freedesktop.DBus.Error.Failed', text);
  }
}

function readProperties(message: Message, interfaces: Readonly<Record<string, ServedInterface>>): Reply | null {
  const [interfaceName, name] = message.body;
  const properties = interfaces[String(interfaceName)]?.properties();
  if (!properties) return null;
  if (message.member === 'GetAll') return { signature: 'a{sv}', body: [properties] };
  const value = message.member === 'Get' ? properties[String(name)] : undefined;
  return value ? { signature: 'v', body: [value] } : null;
}

function callMethod(message: Message, served: ServedInterface | undefined): Reply | null {
  const method = served?.methods[message.member];
  return method ? (method(message.body, message.sender) ?? { signature: '', body: [] }) : null;
}
