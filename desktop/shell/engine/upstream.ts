// In a development run, the page server forwards requests to the development server, so that pages always have the same
// origin. It also forwards the WebSocket that live reload needs.
import { type IncomingHttpHeaders, type IncomingMessage, request as requestHttp, type ServerResponse } from 'node:http';
import { request as requestHttps } from 'node:https';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { connect as connectSecurely } from 'node:tls';

/** The upstream expects its own host name, and must not see our cookie. */
function headersFor(upstream: URL, { cookie: _, ...headers }: IncomingHttpHeaders): IncomingHttpHeaders {
  return { ...headers, host: upstream.host };
}

export async function proxyRequest(incoming: IncomingMessage, outgoing: ServerResponse, origin: string): Promise<void> {
  const url = new URL(`${origin}${incoming.url}`);
  const isPage = incoming.headers['sec-fetch-dest'] === 'document';
  if (isPage && !/\/$|\.\w+$/.test(url.pathname)) {
    outgoing.writeHead(302, { location: `${url.pathname}/${url.search}` }).end();
    return;
  }
  const send = url.protocol === 'https:' ? requestHttps : requestHttp;
  const request = send(url, { method: incoming.method, headers: headersFor(url, incoming.headers) });
  const responding = new Promise<IncomingMessage>((resolve, reject) => {
    request.once('response', resolve).once('error', reject);
  });
  incoming.pipe(request);
  const response = await responding.catch(() => null);
  if (!response) {
    outgoing
      .writeHead(502, { 'content-type': 'text/plain' })
      .end(`The development server at ${origin} isn't responding.`);
    return;
  }
  outgoing.writeHead(response.statusCode ?? 502, response.headers);
  await pipeline(response, outgoing);
}

export function proxyUpgrade(incoming: IncomingMessage, socket: Duplex, head: Buffer, origin: string): void {
  const url = new URL(`${origin}${incoming.url}`);
  const isSecure = url.protocol === 'https:';
  const port = Number(url.port) || (isSecure ? 443 : 80);
  const upstream = isSecure ? connectSecurely({ port, host: url.hostname }) : connect({ port, host: url.hostname });
  const headers = Object.entries(headersFor(url, incoming.headers)).map(([name, value]) => `${name}: ${value}`);
  upstream.write([`GET ${url.pathname}${url.search} HTTP/1.1`, ...headers, '', ''].join('\r\n'));
  upstream.write(head);
  upstream.pipe(socket).pipe(upstream);
  upstream.on('error', () => socket.destroy());
  socket.on('error', () => upstream.destroy());
}
