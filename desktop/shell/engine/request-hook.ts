// Shows the host the pages' own requests to the remote service, and lets it add headers.
import type { Protocol } from 'devtools-protocol';
import type { RequestHook } from '../types';
import type { DevToolsSession } from './devtools';

export class RequestHooks {
  #hook: RequestHook | null = null;
  readonly #browsers = new Set<DevToolsSession>();

  /** Replaces the previous hook, even in running browsers. */
  async set(hook: RequestHook): Promise<void> {
    const isNewOrigin = hook.origin !== this.#hook?.origin;
    this.#hook = hook;
    if (isNewOrigin) await Promise.all([...this.#browsers].map((browser) => this.#watch(browser)));
  }

  /** Call it before the browser's page loads, or the hook misses the first requests. */
  async addBrowser(browser: DevToolsSession): Promise<void> {
    this.#browsers.add(browser);
    browser.on('Fetch.requestPaused', (request) => this.#handleRequest(browser, request));
    if (this.#hook) await this.#watch(browser);
  }

  removeBrowser(browser: DevToolsSession): void {
    this.#browsers.delete(browser);
  }

  async #watch(browser: DevToolsSession): Promise<void> {
    const urlPattern = `${this.#hook?.origin}/api/*`;
    const patterns = [
      { urlPattern, requestStage: 'Request' as const },
      { urlPattern, requestStage: 'Response' as const },
    ];
    await browser.send('Fetch.enable', { patterns }).catch(() => {}); // the browser has just exited
  }

  #handleRequest(browser: DevToolsSession, paused: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, request, responseStatusCode: status, responseHeaders = [] } = paused;
    const { url } = request;
    if (status === undefined) {
      const headers = { ...request.headers, ...this.#hook?.beforeRequest(url) };
      const entries = Object.entries(headers).map(([name, value]) => ({ name, value }));
      browser.send('Fetch.continueRequest', { requestId, headers: entries }).catch(() => {});
    } else {
      const headers = Object.fromEntries(responseHeaders.map(({ name, value }) => [name.toLowerCase(), value]));
      this.#hook?.onResponse({ url, status, headers });
      browser.send('Fetch.continueRequest', { requestId }).catch(() => {});
    }
  }
}
