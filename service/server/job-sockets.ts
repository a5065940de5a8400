// Pushes the state of predictions to the sockets that subscribe to them.
import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { isRecord } from '@/lib/utils/records';
import type { Account } from '../state/accounts';
import type { Prediction, PredictionStatus } from '../state/jobs';
import type { ServiceState } from '../state/service-state';
import type { Session } from '../state/sessions';
import type { Reply } from './call';
import type { FaultInjector } from './fault-injector';
import { checkCaller, findSession, readUrl, requireSession, toReply } from './http-server';
import { notFound, Refusal } from './refusal';
import type { RequestLog } from './request-log';

const PATH = '/api/ai/jobs/ws';

interface Connection {
  readonly socket: WebSocket;
  readonly state: ServiceState;
  readonly account: Account;
  readonly session: Session;
  readonly subscribedIds: Set<string>;
  /** Simulates a dead connection, which stays open but sends nothing. */
  isSilent: boolean;
}

export interface SocketDrop {
  readonly code?: number;
  readonly refuseFor?: number;
  readonly silent?: boolean;
}

export class JobSockets {
  private readonly server = new WebSocketServer({ noServer: true });
  private readonly connections = new Set<Connection>();
  private refusesUntil = 0;

  constructor(
    private readonly getState: () => ServiceState,
    private readonly faults: FaultInjector,
    private readonly log: RequestLog,
  ) {}

  listen(server: Server): void {
    server.on('upgrade', (request, socket, head) => {
      socket.on('error', () => socket.destroy());
      this.upgrade(request, socket, head).catch(() => socket.destroy());
    });
  }

  /** Subscribes to the jobs and sessions of a new state. */
  subscribeTo({ jobs, sessions }: ServiceState): void {
    jobs.onChange((prediction) => this.announce(prediction));
    sessions.onEnd((session) => {
      for (const connection of this.connections) {
        if (connection.session === session) connection.socket.close(1008, 'The session has ended.');
      }
    });
  }

  drop(account: Account, { code = 1012, refuseFor = 0, silent = false }: SocketDrop): void {
    this.refusesUntil = Date.now() + refuseFor;
    for (const connection of this.connections) {
      if (connection.account !== account) continue;
      if (silent) connection.isSilent = true;
      else connection.socket.close(code);
    }
  }

  closeAll(): void {
    for (const { socket } of this.connections) socket.terminate();
    this.refusesUntil = 0;
  }

  private async upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    const url = readUrl(request);
    const path = url.pathname;
    try {
      checkCaller(request);
      this.log.add('GET', url, request.headers, Buffer.alloc(0));
      await this.faults.wait('GET', path);
      const planned = this.faults.takeResponse('GET', path)?.reply;
      if (planned === 'cut') socket.destroy();
      else if (planned) refuse(socket, planned);
      if (planned) return;
      if (path !== PATH) throw notFound();
      const state = this.getState();
      const { session, account } = requireSession(state, findSession(state, request.headers.cookie));
      if (Date.now() < this.refusesUntil) throw new Refusal(503, 'The service is busy.');
      this.server.handleUpgrade(request, socket, head, (opened) => this.connect(opened, state, session, account));
    } catch (error) {
      refuse(socket, toReply(error));
    }
  }

  private connect(socket: WebSocket, state: ServiceState, session: Session, account: Account): void {
    const connection: Connection = { socket, state, session, account, subscribedIds: new Set(), isSilent: false };
    this.connections.add(connection);
    socket.on('close', () => this.connections.delete(connection));
    socket.on('error', () => socket.terminate());
    socket.on('message', (data) => {
      if (!connection.isSilent) receive(connection, String(data));
    });
  }

  private announce(prediction: Prediction): void {
    for (const connection of this.connections) {
      if (connection.subscribedIds.has(prediction.id)) send(connection, describe(prediction));
    }
  }
}

function receive(connection: Connection, text: string): void {
  const message = readMessage(text);
  const ids = readIds(message);
  if (message?.type === 'ping') {
    send(connection, { type: 'pong' });
  } else if (message?.type === 'subscribe' && ids) {
    for (const id of ids) connection.subscribedIds.add(id);
    send(connection, { type: 'subscribed', predictionIds: ids });
    for (const id of ids) {
      const prediction = connection.state.jobs.prediction(connection.account, id);
      send(connection, prediction ? describe(prediction) : describeUnknown(id));
    }
  } else if (message?.type === 'unsubscribe' && ids) {
    for (const id of ids) connection.subscribedIds.delete(id);
    send(connection, { type: 'unsubscribed', predictionIds: ids });
  } else {
    send(connection, { type: 'error', message: 'The message is not valid.' });
  }
}

function readMessage(text: string): Record<string, unknown> | null {
  try {
    const message: unknown = JSON.parse(text);
    return isRecord(message) ? message : null;
  } catch {
    return null;
  }
}

function readIds(message: Record<string, unknown> | null): string[] | null {
  const ids = message?.predictionIds;
  return Array.isArray(ids) && ids.every((id) => typeof id === 'string') ? ids : null;
}

function send({ socket, isSilent }: Connection, message: object): void {
  if (!isSilent && socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
}

const TYPES: Readonly<Record<PredictionStatus, string>> = {
  pending: 'prediction_processing',
  processing: 'prediction_processing',
  completed: 'prediction_completed',
  failed: 'prediction_failed',
  censored: 'prediction_censored',
};

const describe = ({ id, status, result, lastError }: Prediction) => ({
  type: TYPES[status],
  predictionId: id,
  status,
  imageId: result?.imageId ?? null,
  imageUrl: result?.image?.url ?? null,
  lastError,
  timestamp: Date.now(),
});

const describeUnknown = (predictionId: string) => ({
  type: TYPES.failed,
  predictionId,
  status: 'failed',
  imageId: null,
  imageUrl: null,
  lastError: 'Generation not found',
  timestamp: Date.now(),
});

function refuse(socket: Duplex, { status, headers, body }: Reply): void {
  const content = typeof body === 'string' ? body : '';
  const lines = Object.entries({ ...headers, 'Content-Length': Buffer.byteLength(content), Connection: 'close' });
  const head = lines.map(([name, value]) => `${name}: ${value}\r\n`).join('');
  socket.end(`HTTP/1.1 ${status} Refused\r\n${head}\r\n${content}`);
}
