// The port on which the first instance receives the command lines of later ones. Only this machine can reach it, but
// any program and web page there can try, so connections without the right secret are closed early.
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { hostname } from 'node:os';
import { text } from 'node:stream/consumers';
import { type DesktopSession, pickSession } from './session';

/** What a later instance hands over to the first. */
export interface StartRequest {
  readonly commandLine: readonly string[];
  /** The desktop session in which the later instance was started. */
  readonly session: DesktopSession;
}

/** How to reach the first instance. The secret proves that a caller can read the user's files. */
interface InstanceInfo {
  readonly port: number;
  readonly secret: string;
  readonly processId: number;
  /** The computer's name. Port and process id are valid only there. */
  readonly computer: string;
}

const SECRET_BYTES = 64;
const MAX_MESSAGE_BYTES = 2 ** 20;
const MESSAGE_TIMEOUT_MS = 5000;
const MAX_CONNECTIONS = 8;
const RECEIVED = 'received';
const ENDING = 'ending';
const SILENT = 'silent';

/** Resolves to null when the secret is wrong or the message is too long. */
async function receive(socket: Socket, secret: Buffer): Promise<string | null> {
  let message = Buffer.alloc(0);
  for await (const chunk of socket.iterator({ destroyOnReturn: false })) {
    message = Buffer.concat([message, chunk]);
    if (message.length > MAX_MESSAGE_BYTES || !matchesSecret(message, secret)) return null;
  }
  return message.length > SECRET_BYTES ? message.toString('utf8', SECRET_BYTES) : null;
}

/** Also true while the secret hasn't arrived completely. */
const matchesSecret = (message: Buffer, secret: Buffer): boolean =>
  message.length < SECRET_BYTES || timingSafeEqual(message.subarray(0, SECRET_BYTES), secret);

function parseRequest(message: string): StartRequest {
  const value: unknown = JSON.parse(message);
  const { commandLine, session } = value as Partial<Record<keyof StartRequest, unknown>>;
  if (!Array.isArray(commandLine) || typeof session !== 'object' || session === null)
    throw new Error('The start request has no command line');
  return { commandLine: commandLine.map(String), session: pickSession({ ...session }) };
}

/** While `isEnding` returns true, callers are told that their request won't be handled. */
export async function startInstanceServer(
  file: string,
  onRequest: (request: StartRequest) => void,
  isEnding: () => boolean,
): Promise<Server> {
  const secret = randomBytes(SECRET_BYTES / 2).toString('hex');
  const handleConnection = async (socket: Socket) => {
    const message = await receive(socket, Buffer.from(secret));
    if (message === null) return socket.destroy();
    const request = parseRequest(message);
    if (isEnding()) return socket.end(ENDING);
    socket.end(RECEIVED);
    setImmediate(onRequest, request); // deferred because its errors don't mean that the hand-over failed
  };
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    const timer = setTimeout(() => socket.destroy(), MESSAGE_TIMEOUT_MS);
    socket.on('close', () => clearTimeout(timer));
    socket.on('error', () => {}); // the other instance is gone, and its request with it
    handleConnection(socket).catch(() => socket.destroy());
  });
  server.maxConnections = MAX_CONNECTIONS;
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  server.unref();
  const address = server.address();
  if (address === null || typeof address === 'string') throw new Error('The instance lock has no port.');
  const instance: InstanceInfo = { port: address.port, secret, processId: process.pid, computer: hostname() };
  writeFileSync(`${file}.new`, JSON.stringify(instance), { mode: 0o600 });
  renameSync(`${file}.new`, file);
  return server;
}

export function readInstanceInfo(file: string): InstanceInfo | null {
  try {
    const instance: unknown = JSON.parse(readFileSync(file, 'utf8'));
    if (typeof instance !== 'object' || instance === null || !('port' in instance) || !('secret' in instance))
      return null;
    const processId = 'processId' in instance ? Number(instance.processId) : 0;
    const computer = 'computer' in instance ? String(instance.computer) : hostname();
    return { port: Number(instance.port), secret: String(instance.secret), processId, computer };
  } catch {
    return null; // the first instance hasn't written the file yet
  }
}

/**
 * Resolves to null when there is no response: the first instance has just exited, is still starting, or runs on another
 * computer. Resolves to `SILENT` when it hangs: the system accepts the connection, but nothing follows.
 */
export async function handOver(
  instance: InstanceInfo,
  request: StartRequest,
  signal: AbortSignal,
): Promise<typeof RECEIVED | typeof ENDING | typeof SILENT | null> {
  const socket = connect({ port: instance.port, host: '127.0.0.1' });
  let isUnresponsive = false;
  const giveUp = () => {
    isUnresponsive = !socket.connecting;
    socket.destroy();
  };
  signal.addEventListener('abort', giveUp);
  try {
    socket.end(instance.secret + JSON.stringify(request));
    const response = await text(socket);
    return response === RECEIVED || response === ENDING ? response : null;
  } catch {
    return isUnresponsive ? SILENT : null;
  } finally {
    signal.removeEventListener('abort', giveUp);
  }
}
