// Tracks where a page is, and decides where it may go. Reports both to the page's listeners, with the host's URLs.
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Emitter } from '../emitter';
import { PAGE_ORIGIN, SHELL_PATH } from '../page/protocol';
import type { PageEvents } from '../types';
import { BrowserEnded, type DevToolsSession } from './devtools';
import type { UrlMapper } from './url-mapper';

/** The browser tab that shows a page. */
export interface PageTarget {
  /** Also the id of the page's main frame. */
  readonly id: string;
  readonly browser: DevToolsSession;
  readonly session: DevToolsSession;
}

export interface PageNavigationOptions {
  readonly events: Emitter<PageEvents>;
  readonly urlMapper: UrlMapper;
  readonly onDocumentChanged: () => void;
  /** Called when the user or the page tries to close the window. The window stays open for now. */
  readonly onCloseRequested: () => void;
  readonly onPainted: () => void;
  /** Whether the user could see a dialog of the page. */
  readonly isOnScreen: () => boolean;
}

/** The error of loads that start just as another document appears, or that the network process drops when it dies. */
const DROPPED = 'net::ERR_ABORTED';
const MAX_TRIES = 10;
/** Until the engine has a new network process, it drops every load. */
const RETRY_MS = 100;
/** A load requests its document at once. If not, the network process has just died, and the load is retried. */
const REQUEST_TIMEOUT_MS = 3000;

export class PageNavigation {
  /** The current URL, in the host's form. */
  url = '';
  isLoading = false;
  #target: PageTarget | null = null;
  #wantedUrl = '';
  /** Set while the engine shows a page of its own: the window's start page, or an error page. */
  #showsEnginePage = true;
  /** Set while the history contains such a page, so that the user could go back to it. */
  #hasEnginePageInHistory = true;
  /** The number of loads in progress that the host started. They need no consent. */
  #loads = 0;
  #lastLoad = 0;
  #documentRequests = 0;
  /** The URL that the host has allowed the page to go to. */
  #allowedUrl = '';
  /** Set while the page is being left for a reason outside the page: a load, a reload, a step back. */
  #isLeaving = false;
  /** The error of the last load, and the URL whose error page is shown. */
  #failure = '';
  #failedUrl = '';

  constructor(private readonly options: PageNavigationOptions) {}

  load(url: string): void {
    this.#wantedUrl = url;
    this.isLoading = true;
    if (this.#target) this.#navigate(this.#target);
  }

  /** Continues in a new engine, which shows its start page. `prepared` resolves when it is ready for our page. */
  async attach(target: PageTarget, prepared: Promise<unknown>): Promise<void> {
    const { session } = target;
    this.#showsEnginePage = true;
    this.#hasEnginePageInHistory = true;
    session.on('Page.frameNavigated', ({ frame }) => this.#onFrameNavigated(frame));
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === target.id) this.#setUrl(url, { isSameDocument: true });
    });
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === target.id && !/sameDocument$/i.test(navigationType)) this.#isLeaving = true;
    });
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === target.id && !this.#showsEnginePage) this.isLoading = true;
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== target.id) return;
      this.#isLeaving = false;
      if (this.#showsEnginePage) return;
      this.isLoading = false;
      this.#allowedUrl = ''; // the allowed navigation didn't take place, for example because it was a download
    });
    session.on('Page.loadEventFired', () => this.#onLoaded(session));
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId === target.id && name === 'firstPaint' && !this.#showsEnginePage) this.options.onPainted();
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => this.#handleDialog(session, type));
    session.on('Page.javascriptDialogClosed', ({ result }) => {
      if (!result) this.#allowedUrl = '';
    });
    session.on('Fetch.requestPaused', (request) => this.#decideRequest(target, request));
    await prepared;
    this.#target = target;
    if (this.#wantedUrl) await this.#navigate(target);
  }

  /** Call it when the engine has exited. The next engine loads the page again. */
  detach(): void {
    this.#target = null;
    this.#wantedUrl = this.url || this.#wantedUrl;
    this.isLoading = this.#wantedUrl !== '';
  }

  /** Also restores a page whose process died. */
  reload(): void {
    this.load(this.url || this.#wantedUrl);
  }

  /** Asks the host's listeners. Returns false when the page must stay where it is. */
  mayNavigate(engineUrl: string): boolean {
    let isAllowed = true;
    const url = this.options.urlMapper.toHost(engineUrl);
    this.options.events.emit('will-navigate', {
      url,
      preventDefault: () => {
        isAllowed = false;
      },
    });
    if (isAllowed && engineUrl.startsWith('http')) this.#allowedUrl = engineUrl;
    return isAllowed;
  }

  async #navigate({ session }: PageTarget): Promise<void> {
    const url = this.#wantedUrl;
    const load = ++this.#lastLoad;
    this.#loads++;
    try {
      for (let tries = 0; tries < MAX_TRIES && load === this.#lastLoad; tries++) {
        const requestsBefore = this.#documentRequests;
        const target = { url: this.options.urlMapper.toEngine(url) };
        const result = session.send('Page.navigate', target).then(({ errorText = '' }) => errorText);
        const timeout = wait(REQUEST_TIMEOUT_MS, DROPPED, { ref: false });
        const isRequested = () => this.#documentRequests !== requestsBefore;
        this.#failure = await Promise.race([result, timeout.then((dropped) => (isRequested() ? result : dropped))]);
        if (this.#failure !== DROPPED) break;
        await wait(RETRY_MS);
      }
    } catch (error) {
      if (error instanceof Error && !(error instanceof BrowserEnded)) this.#fail(error.message, url);
    } finally {
      this.#loads--;
    }
  }

  #fail(description: string, url: string): void {
    this.isLoading = false;
    this.options.events.emit('load-failed', { description, url });
  }

  #onFrameNavigated({ parentId, url, urlFragment = '', unreachableUrl }: Protocol.Page.Frame): void {
    if (parentId || url.startsWith(`${PAGE_ORIGIN}${SHELL_PATH}`)) return;
    this.options.onDocumentChanged();
    this.#allowedUrl = '';
    this.#showsEnginePage = unreachableUrl !== undefined;
    this.#hasEnginePageInHistory ||= this.#showsEnginePage;
    this.#failedUrl = unreachableUrl ? this.options.urlMapper.toHost(unreachableUrl) : '';
    if (!unreachableUrl) this.#setUrl(url + urlFragment, { isSameDocument: false });
  }

  #setUrl(engineUrl: string, { isSameDocument }: { readonly isSameDocument: boolean }): void {
    this.url = this.options.urlMapper.toHost(engineUrl);
    this.options.events.emit('navigated', { url: this.url, isSameDocument });
  }

  #onLoaded(session: DevToolsSession): void {
    if (this.#failedUrl) {
      // Reported only after the error page has loaded, which would otherwise replace a page that a listener loads.
      this.#fail(this.#failure || 'The page could not be loaded.', this.#failedUrl);
    }
    if (this.#showsEnginePage) return;
    this.isLoading = false;
    this.options.events.emit('loaded');
    if (this.#hasEnginePageInHistory) session.send('Page.resetNavigationHistory').catch(() => {});
    this.#hasEnginePageInHistory = false;
    const nextFrame = 'new Promise(requestAnimationFrame)';
    session
      .send('Runtime.evaluate', { expression: nextFrame, awaitPromise: true })
      .then(this.options.onPainted, () => {});
  }

  #decideRequest(
    { id, session }: PageTarget,
    { requestId, frameId, request }: Protocol.Fetch.RequestPausedEvent,
  ): void {
    if (frameId === id) {
      this.#isLeaving = false; // the page can't object any more
      this.#documentRequests++;
    }
    const isDecided = frameId !== id || this.#loads > 0 || request.url === this.#allowedUrl;
    const decision =
      isDecided || this.mayNavigate(request.url)
        ? session.send('Fetch.continueRequest', { requestId })
        : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    decision.catch(() => {}); // the page has navigated elsewhere in the meantime
  }

  #handleDialog(session: DevToolsSession, type: Protocol.Page.DialogType): void {
    const closeDialog = (accept: boolean) => session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    const asksUser = type !== 'beforeunload' || this.#allowedUrl !== '';
    if (this.#isLeaving || this.#loads > 0) {
      closeDialog(type === 'beforeunload');
    } else if (!asksUser) {
      // The window is being closed. Reported only when the page runs again: a load that starts earlier would get stuck.
      const waitUntilRunning = () => session.send('Runtime.evaluate', { expression: '0' });
      closeDialog(false)
        .then(waitUntilRunning)
        .then(this.options.onCloseRequested, () => {});
    } else if (!this.options.isOnScreen()) {
      closeDialog(type === 'beforeunload');
    }
    // The engine shows all other dialogs to the user.
  }
}
