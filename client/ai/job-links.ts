// Two ways to the service's socket for AI jobs: through the host, which has the session, or directly from a page
// without a host.
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { AiJobClientMessage, AiJobSocketState } from '@/desktop/shared/ai-jobs';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { onSessionUserLeave } from '@/stores/session';

export type LinkPhase = 'closed' | 'connecting' | 'connected';

export interface JobLinkEvents {
  /** Called only for changes. Each failed attempt ends in "closed". */
  readonly onPhase: (phase: LinkPhase, reason: string) => void;
  readonly onMessage: (message: unknown) => void;
}

export interface JobLink {
  readonly phase: LinkPhase;
  /** Does nothing while the socket is open or opening. */
  connect(): void;
  reconnect(): void;
  /** Starts listening without connecting. Resolves once it is known whether a connection exists already. */
  start(events: JobLinkEvents): Promise<void>;
  /** Drops the message unless connected. */
  send(message: AiJobClientMessage): void;
  close(reason: string): void;
  /** Closes the socket without reporting it. */
  stop(): void;
}

/** Returns null where jobs can only be polled. */
export function createJobLink(): JobLink | null {
  const bridge = getDesktopBridge();
  if (bridge) return new HostJobLink(bridge.aiJobs);
  return isDevelopmentServer(location) ? null : new PageJobLink();
}

const LOCAL_HOSTS = ['localhost', '127.0.0.1', '0.0.0.0', '[::1]', '::1'];

/** The development server forwards requests to the service, but no sockets. */
export const isDevelopmentServer = ({ hostname, port }: Pick<Location, 'hostname' | 'port'>): boolean =>
  port === '3000' && LOCAL_HOSTS.includes(hostname);

const toPhase = ({ phase }: AiJobSocketState): LinkPhase =>
  phase === 'connecting' || phase === 'connected' ? phase : 'closed';

class HostJobLink implements JobLink {
  phase: LinkPhase = 'closed';
  readonly #aiJobs: DesktopBridge['aiJobs'];
  #events: JobLinkEvents | null = null;
  #removeListeners = () => {};

  constructor(aiJobs: DesktopBridge['aiJobs']) {
    this.#aiJobs = aiJobs;
  }

  start(events: JobLinkEvents): Promise<void> {
    this.#events = events;
    const removers = [
      this.#aiJobs.onMessage((message) => events.onMessage(message)),
      this.#aiJobs.onStateChanged((state) => this.#apply(state)),
    ];
    this.#removeListeners = () => {
      for (const remove of removers) remove();
    };
    return this.#applyResponse(this.#aiJobs.getState());
  }

  connect(): void {
    if (this.phase !== 'closed') return;
    this.#change('connecting', 'Connecting');
    this.#applyResponse(this.#aiJobs.connect());
  }

  reconnect(): void {
    this.#change('connecting', 'Reconnecting');
    this.#applyResponse(this.#aiJobs.reconnect());
  }

  send(message: AiJobClientMessage): void {
    if (this.phase !== 'connected') return;
    switch (message.type) {
      case 'subscribe':
        this.#closeOnFailure(this.#aiJobs.subscribe(message.predictionIds, message.tabId));
        break;
      case 'unsubscribe':
        this.#closeOnFailure(this.#aiJobs.unsubscribe(message.predictionIds));
        break;
      case 'ping':
        this.#closeOnFailure(this.#aiJobs.ping());
    }
  }

  close(reason: string): void {
    this.#closeOnFailure(this.#aiJobs.disconnect());
    this.#change('closed', reason);
  }

  stop(): void {
    this.#removeListeners();
    this.#events = null;
    this.phase = 'closed';
    this.#closeOnFailure(this.#aiJobs.disconnect());
  }

  /** Applies a returned state because the host reports only changes and this page may have missed one. */
  #applyResponse(response: Promise<AiJobSocketState>): Promise<void> {
    const events = this.#events;
    return this.#closeOnFailure(
      response.then((state) => {
        if (events === this.#events) this.#apply(state);
      }),
    );
  }

  /** Treats a failed call as a closed connection because a host that doesn't respond follows no jobs. */
  async #closeOnFailure(call: Promise<unknown>): Promise<void> {
    const events = this.#events;
    try {
      await call;
    } catch {
      if (events === this.#events) this.#change('closed', 'Desktop WebSocket connect failed');
    }
  }

  #apply(state: AiJobSocketState): void {
    this.#change(toPhase(state), state.message ?? state.phase);
  }

  #change(phase: LinkPhase, reason: string): void {
    if (phase === this.phase) return;
    this.phase = phase;
    this.#events?.onPhase(phase, reason);
  }
}

const HEARTBEAT_INTERVAL_MS = 30_000;
const PONG_TIMEOUT_MS = 10_000;

export class PageJobLink implements JobLink {
  #socket: WebSocket | null = null;
  #events: JobLinkEvents | null = null;
  #stopWatchingUser = () => {};
  #heartbeat: number | undefined;
  #pongTimer: number | undefined;

  get phase(): LinkPhase {
    if (!this.#socket) return 'closed';
    return this.#socket.readyState === WebSocket.OPEN ? 'connected' : 'connecting';
  }

  async start(events: JobLinkEvents): Promise<void> {
    this.#events = events;
    // The socket belongs to the session that opened it, and carries nothing for the next user.
    this.#stopWatchingUser = onSessionUserLeave(() => {
      if (this.#socket) this.close('Signed out');
    });
  }

  connect(): void {
    if (this.#socket) return;
    try {
      this.#open();
    } catch (error) {
      console.error('[AIWebSocket] Failed to create WebSocket:', error);
      this.#events?.onPhase('closed', 'creation failed');
    }
  }

  reconnect(): void {
    this.#drop(1000, 'Manual reconnect');
    this.connect();
  }

  send(message: AiJobClientMessage): void {
    if (this.phase === 'connected') this.#socket?.send(JSON.stringify(message));
  }

  close(reason: string): void {
    this.#drop(1000, reason);
    this.#events?.onPhase('closed', reason);
  }

  stop(): void {
    this.#stopWatchingUser();
    this.#drop(1000, 'Component unmount');
    this.#events = null;
  }

  #open(): void {
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/api/ai/jobs/ws`);
    this.#socket = socket;
    // Events of a replaced socket are ignored.
    const on = <Type extends keyof WebSocketEventMap>(type: Type, listener: (event: WebSocketEventMap[Type]) => void) =>
      socket.addEventListener(type, (event) => {
        if (socket === this.#socket) listener(event);
      });
    on('open', () => {
      this.#heartbeat = window.setInterval(() => this.#sendHeartbeat(), HEARTBEAT_INTERVAL_MS);
      this.#events?.onPhase('connected', 'open');
    });
    on('message', ({ data }) => this.#receive(data));
    on('close', ({ code }) => {
      this.#clearSocket();
      this.#events?.onPhase('closed', `closed with code ${code}`);
    });
    this.#events?.onPhase('connecting', 'opening');
  }

  #receive(data: unknown): void {
    window.clearTimeout(this.#pongTimer); // any message proves that the connection works
    let message: unknown;
    try {
      message = JSON.parse(String(data));
    } catch (error) {
      console.error('[AIWebSocket] Failed to parse message:', error);
      return;
    }
    this.#events?.onMessage(message);
  }

  #sendHeartbeat(): void {
    this.send({ type: 'ping' });
    window.clearTimeout(this.#pongTimer);
    this.#pongTimer = window.setTimeout(() => {
      this.#drop(4000, 'Pong timeout'); // doesn't wait for the `close` event, because the service may be unreachable
      this.#events?.onPhase('closed', 'Pong timeout');
    }, PONG_TIMEOUT_MS);
  }

  #drop(code: number, reason: string): void {
    const socket = this.#socket;
    this.#clearSocket();
    socket?.close(code, reason);
  }

  #clearSocket(): void {
    this.#socket = null;
    window.clearInterval(this.#heartbeat);
    window.clearTimeout(this.#pongTimer);
  }
}
