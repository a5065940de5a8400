// Serves pages and local files to our own engine, on the loopback interface. Other programs, websites in the user's
// browser and foreign frames in our pages get only the empty start pages.
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Emitter } from '../emitter';
import { PAGE_HOST, PAGE_ORIGIN, SHELL_PATH } from '../page/protocol';
import type { SchemeHandler } from '../types';
import { proxyRequest, proxyUpgrade } from './upstream';
import type { UrlMapper } from './url-mapper';

export interface PageServerOptions {
  readonly urlMapper: UrlMapper;
  readonly handlers: ReadonlyMap<string, SchemeHandler>;
  /** Sent with every response. */
  readonly contentPolicy?: string;
  /** Handles requests below the shell's own path. Returns false when there is nothing at the URL. */
  readonly handleShellRequest: (incoming: IncomingMessage, outgoing: ServerResponse) => boolean;
  readonly acceptSocket: (incoming: IncomingMessage, socket: Duplex, head: Buffer) => void;
}

export interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly url: string;
  readonly httpOnly: true;
  readonly sameSite: 'Strict';
}

const START_PATH = `${SHELL_PATH}start/`;

const escapeHtml = (text: string): string => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** Leaves out our cookie, which the handlers don't need. */
function toRequest({ method = 'GET', headers: { cookie: _, ...headers } }: IncomingMessage, url: string): Request {
  const pairs = Object.entries(headers).map(([name, value]): [string, string] => [name, String(value)]);
  return new Request(url, { method, headers: pairs });
}

/**
 * The cookie alone isn't enough: a page whose host name ends like ours would also send it. But the engine also states
 * where a request comes from, and no page can change that.
 */
function hasOurOrigin({ headers }: IncomingMessage): boolean {
  const site = headers['sec-fetch-site'];
  const isSameOrigin = site === undefined || site === 'same-origin' || site === 'none';
  return headers.host === PAGE_HOST && isSameOrigin && (headers.origin ?? PAGE_ORIGIN) === PAGE_ORIGIN;
}

export class PageServer {
  /** Set in our engine before its first page loads. Only requests that carry it are ours. */
  readonly cookie: Cookie = {
    name: 'glimbra-shell',
    value: randomBytes(32).toString('base64url'),
    url: PAGE_ORIGIN,
    httpOnly: true,
    sameSite: 'Strict',
  };
  readonly #events = new Emitter<{ refused: () => void }>();
  readonly on = this.#events.on.bind(this.#events);
  readonly #startPages: string[] = [];
  readonly #server: Server;

  private constructor(private readonly options: PageServerOptions) {
    this.#server = createServer((incoming, outgoing) => {
      this.#handleRequest(incoming, outgoing).catch(() => outgoing.destroy());
    });
    this.#server.on('upgrade', (incoming, socket, head) => {
      if (!this.#isOurs(incoming) || incoming.headers.origin !== PAGE_ORIGIN) {
        this.#events.emit('refused');
        socket.destroy();
      } else if (incoming.url?.startsWith(SHELL_PATH)) options.acceptSocket(incoming, socket, head);
      else if (options.urlMapper.upstream) proxyUpgrade(incoming, socket, head, options.urlMapper.upstream);
      else socket.destroy();
    });
  }

  static async listen(options: PageServerOptions): Promise<PageServer> {
    const pages = new PageServer(options);
    pages.#server.listen(0, '127.0.0.1');
    await once(pages.#server, 'listening');
    return pages;
  }

  get port(): number {
    const address = this.#server.address();
    return address !== null && typeof address === 'object' ? address.port : 0;
  }

  /** Adds an empty page for a window that has no cookie yet, and returns its URL. It contains nothing secret. */
  addStartPage({ title, background }: { readonly title: string; readonly background: string }): string {
    this.#startPages.push(
      `<!doctype html><title>${escapeHtml(title)}</title><body style="background:${escapeHtml(background)}">`,
    );
    return `${PAGE_ORIGIN}${START_PATH}${this.#startPages.length - 1}`;
  }

  /** Makes Node load its web classes in advance, because that takes longer than serving a page. */
  prepare(): void {
    new Request(PAGE_ORIGIN);
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #handleRequest(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const path = incoming.url ?? '/';
    const { contentPolicy } = this.options;
    if (contentPolicy) outgoing.setHeader('content-security-policy', contentPolicy);
    outgoing.setHeader('x-content-type-options', 'nosniff');
    const startPage = path.startsWith(START_PATH) && this.#startPages[Number(path.slice(START_PATH.length))];
    if (startPage && incoming.headers.host === PAGE_HOST) {
      outgoing.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(startPage);
    } else if (!this.#isOurs(incoming)) {
      this.#events.emit('refused');
      // If this is our own window and it has lost its cookie, it retries with the new one. A foreign frame must not
      // retry: the second request would come from this response, and so from a page of ours.
      if (hasOurOrigin(incoming)) outgoing.setHeader('refresh', '1');
      outgoing.writeHead(403, { 'content-type': 'text/plain' }).end('Forbidden');
    } else if (path.startsWith(SHELL_PATH)) {
      if (!this.options.handleShellRequest(incoming, outgoing)) outgoing.writeHead(404).end();
    } else {
      await this.#serve(incoming, outgoing);
    }
  }

  #isOurs(incoming: IncomingMessage): boolean {
    const cookies = incoming.headers.cookie?.split('; ') ?? [];
    return cookies.includes(`${this.cookie.name}=${this.cookie.value}`) && hasOurOrigin(incoming);
  }

  async #serve(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const { urlMapper, handlers } = this.options;
    const url = urlMapper.toHost(`${PAGE_ORIGIN}${incoming.url}`);
    const scheme = url.slice(0, url.indexOf(':'));
    const handler = handlers.get(scheme);
    if (!handler && urlMapper.upstream) return proxyRequest(incoming, outgoing, urlMapper.upstream);
    if (!handler) return void outgoing.writeHead(404, { 'content-type': 'text/plain' }).end('Not found');

    const response = await handler(toRequest(incoming, url));
    outgoing.writeHead(response.status, Object.fromEntries(response.headers));
    if (response.body) await pipeline(response.body, outgoing);
    else outgoing.end();
  }
}
