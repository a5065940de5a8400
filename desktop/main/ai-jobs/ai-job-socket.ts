// The application's one socket for the progress of AI jobs. Open while jobs are followed, it reconnects after a loss.
import type { AiJobServerMessage, AiJobSocketState } from '@/desktop/shared/ai-jobs';
import type { ShellWindow } from '@/desktop/shell/types';
import { sendToPage } from '../bridge-handlers';
import { getRemoteApiBaseUrl } from '../configuration';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import { getDesktopAuthHeaders } from '../remote-api/service-request';
import type { DesktopStore } from '../store/desktop-store';
import { JobConnection } from './job-connection';

export interface AIJobWebSocketOptions {
  readonly store: Pick<DesktopStore, 'getAuthState' | 'getRemoteCookieHeader'>;
  readonly remoteApi: Pick<DesktopRemoteApiProxy, 'restoreSession'>;
  readonly getMainWindow: () => ShellWindow | null;
}

const INITIAL_RECONNECT_DELAY_MS = 1000;
const MAX_RECONNECT_DELAY_MS = 30_000;

/** The operations for pages return the resulting state. The main window is notified of each change. */
export class DesktopAIJobWebSocket {
  readonly #options: AIJobWebSocketOptions;
  readonly #subscribedPredictionIds = new Set<string>();
  #tabId = 'desktop';
  #connection: JobConnection | null = null;
  /** Incremented to cancel attempts that are still waiting for the session. */
  #connectionSerial = 0;
  #reconnectTimer: NodeJS.Timeout | null = null;
  #reconnectAttempts = 0;
  /** Set after a deliberate close: no connection is made until one is requested. */
  #explicitlyClosed = false;
  #state: AiJobSocketState = { phase: 'idle', updatedAt: Date.now() };

  constructor(options: AIJobWebSocketOptions) {
    this.#options = options;
  }

  getState(): AiJobSocketState {
    return this.#state;
  }

  connect(): AiJobSocketState {
    if (!this.#isSignedIn()) return this.closeForAuthChange();
    this.#explicitlyClosed = false;
    if (!this.#connection) this.#open();
    return this.#state;
  }

  reconnect(): AiJobSocketState {
    if (!this.#isSignedIn()) return this.closeForAuthChange();
    this.#explicitlyClosed = false;
    this.#reconnectAttempts = 0;
    this.#drop('Manual reconnect');
    this.#open();
    return this.#state;
  }

  /** The followed jobs are kept for the next connection. */
  disconnect(): AiJobSocketState {
    this.#explicitlyClosed = true;
    this.#drop('Desktop renderer disconnected');
    return this.#setState({ phase: 'closed', message: 'Disconnected' });
  }

  subscribe(predictionIds: readonly string[], tabId: string): AiJobSocketState {
    const ids = predictionIds.filter(Boolean);
    if (ids.length === 0) return this.#state;
    if (!this.#isSignedIn()) return this.closeForAuthChange();
    this.#tabId = tabId || this.#tabId;
    for (const id of ids) this.#subscribedPredictionIds.add(id);
    if (!this.#connection?.isOpen) return this.connect(); // subscribes to all of them once open
    this.#connection.send({ type: 'subscribe', predictionIds: ids, tabId: this.#tabId });
    return this.#state;
  }

  unsubscribe(predictionIds: readonly string[]): AiJobSocketState {
    const ids = predictionIds.filter(Boolean);
    if (ids.length === 0) return this.#state;
    for (const id of ids) this.#subscribedPredictionIds.delete(id);
    this.#connection?.send({ type: 'unsubscribe', predictionIds: ids });
    if (this.#subscribedPredictionIds.size > 0 || !this.#isActive()) return this.#state;
    this.#drop('No active AI jobs');
    // Reported at once: a page that takes the socket for open or connecting would never request it again.
    return this.#setState({ phase: 'closed', message: 'No active AI jobs' });
  }

  ping(): AiJobSocketState {
    this.#connection?.send({ type: 'ping' });
    return this.#state;
  }

  /** After a sleep, the connection may be dead, and a long delay before the next attempt is out of date. */
  handleResume(): void {
    if (this.#reconnectTimer) this.reconnect();
    else this.#connection?.checkLiveness();
  }

  /** Called when the host ends. */
  close(): void {
    this.#explicitlyClosed = true;
    this.#drop('Desktop shutting down');
  }

  /** Called after a sign-out or revocation. The followed jobs belonged to that account. */
  closeForAuthChange(message = 'Desktop account is not signed in'): AiJobSocketState {
    this.#explicitlyClosed = true;
    this.#subscribedPredictionIds.clear();
    this.#drop(message);
    return this.#setState({ phase: 'closed', message, canFallback: true });
  }

  async #open(): Promise<void> {
    this.#clearReconnectTimer();
    const serial = ++this.#connectionSerial;
    const attempt = this.#reconnectAttempts + 1;
    this.#setState({ phase: 'connecting', message: 'Connecting to AI job WebSocket', attempt });

    await this.#restoreSession('Failed to refresh session before reconnect');
    if (serial !== this.#connectionSerial) return;
    if (!this.#readCookies()) {
      await this.#restoreSession('Failed to restore session for WebSocket');
      if (serial !== this.#connectionSerial) return;
    }
    if (!this.#isSignedIn()) {
      this.closeForAuthChange();
      return;
    }
    const cookies = this.#readCookies();
    if (cookies) this.#createConnection(cookies);
    else this.#fail('No Desktop remote session is available for AI job WebSocket');
  }

  async #restoreSession(warning: string): Promise<void> {
    try {
      await this.#options.remoteApi.restoreSession();
    } catch (error) {
      console.warn(`[DesktopAIJobWebSocket] ${warning}:`, error);
    }
  }

  #createConnection(cookies: string): void {
    const baseUrl = getRemoteApiBaseUrl();
    const { origin } = new URL(baseUrl);
    const headers = { ...getDesktopAuthHeaders(), Referer: `${origin}/editor`, Cookie: cookies };
    try {
      this.#connection = new JobConnection(`${baseUrl.replace(/^http/, 'ws')}/api/ai/jobs/ws`, headers, {
        onOpen: () => this.#handleOpen(),
        onMessage: (message) => this.#forward(message),
        onError: () => this.#setState({ phase: 'closed', message: 'AI job WebSocket connection error' }),
        onClose: (reason) => this.#handleLoss(reason),
      });
    } catch (error) {
      this.#handleLoss((error instanceof Error && error.message) || 'Failed to open WebSocket');
    }
  }

  #handleOpen(): void {
    this.#reconnectAttempts = 0;
    this.#setState({ phase: 'connected', message: 'Connected' });
    const predictionIds = [...this.#subscribedPredictionIds];
    if (predictionIds.length > 0) this.#connection?.send({ type: 'subscribe', predictionIds, tabId: this.#tabId });
  }

  #handleLoss(message: string): void {
    this.#connection = null;
    this.#setState({ phase: 'closed', message });
    this.#scheduleReconnect();
  }

  #fail(message: string): void {
    this.#drop(message);
    this.#setState({ phase: 'failed', message, canFallback: true, attempt: this.#reconnectAttempts });
    this.#scheduleReconnect();
  }

  #scheduleReconnect(): void {
    if (this.#explicitlyClosed || this.#subscribedPredictionIds.size === 0) return;
    const delay = Math.min(INITIAL_RECONNECT_DELAY_MS * 2 ** this.#reconnectAttempts, MAX_RECONNECT_DELAY_MS);
    this.#reconnectAttempts += 1;
    this.#clearReconnectTimer();
    this.#reconnectTimer = setTimeout(() => this.#open(), delay);
    this.#setState({
      phase: 'connecting',
      message: `Reconnecting in ${delay}ms`,
      attempt: this.#reconnectAttempts,
    });
  }

  /** Closes the connection, and cancels whatever would open one. */
  #drop(reason: string): void {
    this.#clearReconnectTimer();
    this.#connectionSerial += 1;
    this.#connection?.close(reason);
    this.#connection = null;
  }

  #clearReconnectTimer(): void {
    if (this.#reconnectTimer) clearTimeout(this.#reconnectTimer);
    this.#reconnectTimer = null;
  }

  #isActive(): boolean {
    return this.#state.phase === 'connecting' || this.#state.phase === 'connected';
  }

  #isSignedIn(): boolean {
    return this.#options.store.getAuthState().mode === 'signed-in';
  }

  /** Only signed-in users have a session. */
  #readCookies(): string | null {
    return this.#isSignedIn() ? this.#options.store.getRemoteCookieHeader() : null;
  }

  #setState(state: Omit<AiJobSocketState, 'updatedAt'>): AiJobSocketState {
    this.#state = { ...state, updatedAt: Date.now() };
    const page = this.#getPage();
    if (page) sendToPage(page, 'desktop:ai-jobs:state', this.#state);
    return this.#state;
  }

  #forward(message: AiJobServerMessage): void {
    const page = this.#getPage();
    if (page) sendToPage(page, 'desktop:ai-jobs:message', message);
  }

  #getPage() {
    const page = this.#options.getMainWindow()?.page;
    return page && !page.isDestroyed ? page : null;
  }
}
