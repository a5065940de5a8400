// Runs the agent tools that need a page. They use the editor's page, which reports after each load that it is ready.
import type { McpToolCallMessage, McpToolResult, McpToolResultMessage } from '@/desktop/shared/mcp';
import type { ShellWindow } from '@/desktop/shell/types';
import { sendToPage } from './bridge-handlers';

export interface RendererToolBridgeOptions {
  /** Called once for each tool call. */
  readonly onToolActivityStart?: () => void;
  /** Called at the end of each tool call, however it ended. */
  readonly onToolActivityEnd?: () => void;
}

type Awaitable<T> = T | Promise<T>;

interface PendingCall {
  readonly pageId: number;
  readonly resolve: (result: McpToolResult) => void;
  readonly timer: NodeJS.Timeout;
}

/** Called without an error when the page is ready. */
type Settle = (error?: Error) => void;

const READY_TIMEOUT_MS = 60_000;
const RESPONSE_TIMEOUT_MS = 60_000;

const NOT_AVAILABLE = 'The Desktop editor renderer is not available.';
const CLOSED = 'The Desktop editor window closed before its renderer was ready.';

export class RendererToolBridge {
  readonly #getMainWindow: () => Awaitable<ShellWindow | null>;
  readonly #options: RendererToolBridgeOptions;
  readonly #pending = new Map<string, PendingCall>();
  readonly #readyPages = new Set<number>();
  readonly #pendingReady = new Map<number, Set<Settle>>();

  /** `getMainWindow` may create the window. */
  constructor(getMainWindow: () => Awaitable<ShellWindow | null>, options: RendererToolBridgeOptions = {}) {
    this.#getMainWindow = getMainWindow;
    this.#options = options;
  }

  /** Rejects only when the page doesn't respond in time. */
  async callTool(name: string, args: McpToolCallMessage['arguments']): Promise<McpToolResult> {
    this.#options.onToolActivityStart?.();
    try {
      return await this.#call(name, args);
    } finally {
      this.#options.onToolActivityEnd?.();
    }
  }

  /** Ignores results of calls that have already ended, and results from other pages. */
  handleResult({ id, result }: McpToolResultMessage, pageId: number): void {
    if (this.#pending.get(id)?.pageId === pageId) this.#take(id)?.resolve(result);
  }

  markRendererReady(window: ShellWindow): void {
    if (!isLive(window)) return;
    this.#readyPages.add(window.page.id);
    this.#settleWaiting(window.page.id);
  }

  markRendererNotReady(window: ShellWindow): void {
    this.markRendererNotReadyById(window.page.id);
  }

  markRendererNotReadyById(pageId: number): void {
    this.#readyPages.delete(pageId);
  }

  /** Fails the running calls of a crashed page. Calls that wait for a ready page can still get the reloaded one. */
  markRendererCrashedById(pageId: number): void {
    this.#readyPages.delete(pageId);
    const lost = [...this.#pending].filter(([, call]) => call.pageId === pageId);
    const result = failure(
      NOT_AVAILABLE,
      'renderer_unavailable',
      'The editor page crashed or was closed during the tool call.',
    );
    for (const [id] of lost) this.#take(id)?.resolve(result);
  }

  markRendererUnavailableById(pageId: number, message: string): void {
    this.markRendererCrashedById(pageId);
    this.#settleWaiting(pageId, new Error(message));
  }

  async waitForRendererReady(window: ShellWindow, toolName: string): Promise<void> {
    if (!isLive(window)) throw new Error(NOT_AVAILABLE);
    const pageId = window.page.id;
    if (this.#readyPages.has(pageId)) return;
    const waiting = this.#pendingReady.get(pageId) ?? new Set();
    this.#pendingReady.set(pageId, waiting);
    await new Promise<void>((resolve, reject) => {
      const settle: Settle = (error) => {
        clearTimeout(timer);
        stopListening();
        waiting.delete(settle);
        if (waiting.size === 0) this.#pendingReady.delete(pageId);
        if (error) reject(error);
        else resolve();
      };
      const timeoutError = new Error(`Desktop MCP renderer was not ready for tool: ${toolName}`);
      const timer = setTimeout(settle, READY_TIMEOUT_MS, timeoutError);
      const stopListening = window.once('closed', () => settle(new Error(CLOSED)));
      waiting.add(settle);
    });
  }

  async #call(name: string, args: McpToolCallMessage['arguments']): Promise<McpToolResult> {
    const window = await this.#findWindow();
    if (!window || !isLive(window)) {
      return failure(
        'The Desktop editor window is not available.',
        'renderer_unavailable',
        'Glimbra could not create the hidden renderer window needed for this MCP tool.',
      );
    }
    try {
      await this.waitForRendererReady(window, name);
    } catch (error) {
      return failure(
        (error instanceof Error && error.message) || 'The Desktop editor renderer is not ready.',
        'renderer_not_ready',
        'Glimbra could not prepare the hidden editor renderer needed for this MCP tool.',
      );
    }
    return this.#send(window, { id: createCallId(), name, arguments: args });
  }

  async #findWindow(): Promise<ShellWindow | null> {
    try {
      return await this.#getMainWindow();
    } catch (error) {
      console.error('[Desktop] Failed to open a window for a tool call:', error);
      return null;
    }
  }

  #send({ page }: ShellWindow, message: McpToolCallMessage): Promise<McpToolResult> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.#take(message.id);
        reject(new Error(`Desktop MCP renderer tool timed out: ${message.name}`));
      }, RESPONSE_TIMEOUT_MS);
      this.#pending.set(message.id, { pageId: page.id, resolve, timer });
      try {
        sendToPage(page, 'desktop:mcp:tool-call', message);
      } catch {
        this.#take(message.id);
        resolve(
          failure(
            NOT_AVAILABLE,
            'renderer_unavailable',
            'Glimbra hidden editor renderer was reclaimed before the tool call.',
          ),
        );
      }
    });
  }

  #take(id: string): PendingCall | undefined {
    const call = this.#pending.get(id);
    clearTimeout(call?.timer);
    this.#pending.delete(id);
    return call;
  }

  #settleWaiting(pageId: number, error?: Error): void {
    for (const settle of this.#pendingReady.get(pageId) ?? []) settle(error);
  }
}

const isLive = ({ isDestroyed, page }: ShellWindow): boolean => !isDestroyed && !page.isDestroyed;

const createCallId = (): string => `mcp_${Date.now()}_${Math.random().toString(36).slice(2)}`;

const failure = (text: string, error: string, message: string): McpToolResult => ({
  isError: true,
  content: [{ type: 'text', text }],
  structuredContent: { error, message },
});
