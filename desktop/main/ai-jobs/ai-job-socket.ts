// The socket on which the remote service reports the progress of AI jobs. Without a sign-in it stays closed.
import type { AiJobSocketState } from '@/desktop/shared/ai-jobs';
import type { ShellWindow } from '@/desktop/shell/types';
import { sendToPage } from '../bridge-handlers';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import type { DesktopStore } from '../store/desktop-store';

export interface AIJobWebSocketOptions {
  readonly store: DesktopStore;
  readonly remoteApi: DesktopRemoteApiProxy;
  readonly getMainWindow: () => ShellWindow | null;
}

/** Every operation answers the state that it leaves. The main window hears of each change. */
export class DesktopAIJobWebSocket {
  readonly #getMainWindow: () => ShellWindow | null;
  #state: AiJobSocketState = { phase: 'idle', updatedAt: Date.now() };

  constructor({ getMainWindow }: AIJobWebSocketOptions) {
    this.#getMainWindow = getMainWindow;
  }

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
    return this.#change({ phase: 'closed', message: 'Disconnected' });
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

  /** The host ends. */
  close(): void {}

  /** After a sign-out or a revocation. */
  closeForAuthChange(message = 'Desktop account is not signed in'): AiJobSocketState {
    return this.#change({ phase: 'closed', message, canFallback: true });
  }

  #change(state: Omit<AiJobSocketState, 'updatedAt'>): AiJobSocketState {
    this.#state = { ...state, updatedAt: Date.now() };
    const page = this.#getMainWindow()?.page;
    if (page && !page.isDestroyed) sendToPage(page, 'desktop:ai-jobs:state', this.#state);
    return this.#state;
  }
}
