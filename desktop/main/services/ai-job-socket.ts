// The socket on which the remote service reports the progress of AI jobs. Without a sign-in it stays closed.
import type { AiJobSocketState } from '@/desktop/shared/ai-jobs';
import type { ShellWindow } from '@/desktop/shell/types';
import type { DesktopStore } from '../store/desktop-store';
import type { DesktopRemoteApiProxy } from './remote-api-proxy';

export interface AIJobWebSocketOptions {
  readonly store: DesktopStore;
  readonly remoteApi: DesktopRemoteApiProxy;
  readonly getMainWindow: () => ShellWindow | null;
}

/** Every operation answers the state that it leaves. */
export class DesktopAIJobWebSocket {
  #state: AiJobSocketState = { phase: 'idle', updatedAt: Date.now() };

  constructor(_options: AIJobWebSocketOptions) {}

  getState(): AiJobSocketState {
    return this.#state;
  }

  connect(): AiJobSocketState {
    return this.closeForAuthChange();
  }

  reconnect(): AiJobSocketState {
    return this.closeForAuthChange();
  }

  disconnect(): AiJobSocketState {
    this.#state = { phase: 'closed', message: 'Disconnected', updatedAt: Date.now() };
    return this.#state;
  }

  subscribe(predictionIds: readonly string[], _tabId: string): AiJobSocketState {
    return predictionIds.some(Boolean) ? this.closeForAuthChange() : this.#state;
  }

  unsubscribe(_predictionIds: readonly string[]): AiJobSocketState {
    return this.#state;
  }

  ping(): AiJobSocketState {
    return this.#state;
  }

  close(): void {}

  /** After a sign-out or a revocation. */
  closeForAuthChange(message = 'Desktop account is not signed in'): AiJobSocketState {
    this.#state = { phase: 'closed', message, canFallback: true, updatedAt: Date.now() };
    return this.#state;
  }
}
