// The host's end of the bridge. A page is identified by its ticket, which only the script in its main frame has.
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { text } from 'node:stream/consumers';
import { type WebSocket, WebSocketServer } from 'ws';
import { Decoder, encode } from '../page/codec';
import {
  type FrameFromPage,
  type FrameToPage,
  type HostDecision,
  type PageQuestion,
  type PageReport,
  QUESTION_PATH,
} from '../page/protocol';
import type { Messaging, Sender, Unsubscribe } from '../types';

/** Large byte arrays are split into several messages, so this limit matters only for long texts. */
const MAX_MESSAGE_BYTES = 2 ** 30;

type Handler = (sender: Sender, message: unknown) => unknown;

/** What the connection needs from its page. */
export interface PageEndpoint {
  /** The sender of the page's messages. Null once the page is destroyed. */
  sender(): Sender | null;
  report(report: PageReport): void;
  /** The page is blocked until it receives the response. */
  decide(question: PageQuestion): HostDecision;
  onConnected(): void;
}

export class BridgeSocket implements Messaging {
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES });
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Set<{ readonly listener: Handler }>>();
  readonly #pages = new Map<string, PageConnection>();

  handle(channel: string, handler: Handler): Unsubscribe {
    this.#handlers.set(channel, handler);
    return () => {
      if (this.#handlers.get(channel) === handler) this.#handlers.delete(channel);
    };
  }

  listen(channel: string, listener: Handler): Unsubscribe {
    const registration = { listener };
    const registrations = this.#listeners.get(channel) ?? new Set();
    this.#listeners.set(channel, registrations.add(registration));
    return () => {
      registrations.delete(registration);
    };
  }

  addPage(ticket: string, endpoint: PageEndpoint): PageConnection {
    const connection = new PageConnection(endpoint);
    this.#pages.set(ticket, connection);
    return connection;
  }

  removePage(ticket: string): void {
    this.#pages.get(ticket)?.close();
    this.#pages.delete(ticket);
  }

  // The page server has checked the origin of the requests to the next two methods.

  /** Returns false when the request isn't a question from a page. */
  handleQuestion(incoming: IncomingMessage, outgoing: ServerResponse): boolean {
    const page = this.#pages.get(ticketOf(incoming));
    if (!incoming.url?.startsWith(QUESTION_PATH) || !page?.endpoint.sender()) return false;
    text(incoming)
      .then((question) => outgoing.end(page.endpoint.decide(JSON.parse(question))))
      .catch((error) => {
        outgoing.destroy();
        console.error('Failed to respond to a page:', error);
      });
    return true;
  }

  accept(incoming: IncomingMessage, socket: Duplex, head: Buffer): void {
    const page = this.#pages.get(ticketOf(incoming));
    if (!page) return void socket.destroy();
    this.#server.handleUpgrade(incoming, socket, head, (webSocket) => {
      const decoder = new Decoder<FrameFromPage>();
      webSocket.on('error', () => {}); // 'close' follows
      webSocket.on('message', (message: Buffer) => {
        try {
          const frame = decoder.push(message);
          if (frame) this.#receive(page, webSocket, frame);
        } catch (error) {
          console.error('Failed to handle a message from a page:', error); // the page expects no response
        }
      });
      page.open(webSocket, documentOf(incoming));
    });
  }

  #receive(page: PageConnection, socket: WebSocket, frame: FrameFromPage): void {
    const sender = page.endpoint.sender();
    if (!sender) return;
    switch (frame.kind) {
      case 'call': {
        const { id, channel, message } = frame;
        const respond = (content: FrameToPage) => transmit(socket, content);
        this.#call(sender, channel, message)
          .then((result) => respond({ kind: 'result', id, result }))
          .catch((error) => respond({ kind: 'error', id, message: messageOf(error) }));
        return;
      }
      case 'send':
        for (const { listener } of [...(this.#listeners.get(frame.channel) ?? [])]) listener(sender, frame.message);
        return;
      default:
        page.endpoint.report(frame);
    }
  }

  async #call(sender: Sender, channel: string, message: unknown): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler for calls on "${channel}".`);
    return handler(sender, message);
  }
}

function transmit(socket: WebSocket, frame: FrameToPage): void {
  for (const message of encode(frame)) socket.send(message);
}

// The query is "ticket&document".
const ticketOf = ({ url = '' }: IncomingMessage): string => url.split(/[?&]/)[1] ?? '';
const documentOf = ({ url = '' }: IncomingMessage): string => url.split('&')[1] ?? '';

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The connection of one page. Each document has its own socket, which can open and close after the next document's. */
export class PageConnection {
  readonly #sockets = new Map<string, WebSocket>();
  #document = '';
  #unsent: FrameToPage[] = [];

  constructor(readonly endpoint: PageEndpoint) {}

  get #socket(): WebSocket | undefined {
    return this.#sockets.get(this.#document);
  }

  /** Sends the frame to the current document, or to the next one if none is connected. */
  send(frame: FrameToPage): void {
    if (this.#socket) transmit(this.#socket, frame);
    else this.#unsent.push(frame);
  }

  /** Like `send`, but drops the frame if no document is connected: each document gets the state when it connects. */
  sendIfConnected(frame: FrameToPage): void {
    if (this.#socket) transmit(this.#socket, frame);
  }

  open(socket: WebSocket, document: string): void {
    this.#sockets.set(document, socket);
    socket.on('close', () => {
      if (this.#sockets.get(document) === socket) this.#sockets.delete(document);
    });
    if (document === this.#document) this.#onConnected(socket);
  }

  /** Sets the document that the page shows. Empty while that is unknown. */
  setDocument(document: string): void {
    this.#document = document;
    if (this.#socket) this.#onConnected(this.#socket);
  }

  #onConnected(socket: WebSocket): void {
    this.endpoint.onConnected();
    for (const frame of this.#unsent) transmit(socket, frame);
    this.#unsent = [];
  }

  close(): void {
    for (const socket of this.#sockets.values()) socket.terminate();
    this.#sockets.clear();
    this.#unsent = [];
  }
}
