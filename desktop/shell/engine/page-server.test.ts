// Sends the requests that any program on the machine could send.
import { createServer, type IncomingMessage, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SchemeHandler } from '../types';
import { PageServer } from './page-server';
import { createUrlMapper, type UrlMapper } from './url-mapper';

let urlMapper: UrlMapper;
let server: PageServer;
const handlers = new Map<string, SchemeHandler>();
const sockets: string[] = [];

beforeAll(async () => {
  urlMapper = createUrlMapper();
  server = await PageServer.listen({
    urlMapper,
    handlers,
    handleShellRequest: () => false,
    acceptSocket(incoming, socket) {
      sockets.push(incoming.url ?? '');
      socket.end('HTTP/1.1 101 Switching Protocols\r\nConnection: upgrade\r\nUpgrade: websocket\r\n\r\n');
    },
  });
  handlers.set('glimbra-app', ({ url, headers }) => new Response(`${url} cookie:${headers.get('cookie')}`));
  handlers.set('glimbra-local', ({ url, headers }) => new Response(`${url} ${headers.get('range')}`, { status: 206 }));
});
afterAll(() => server.close());

const HOST = 'renderer.glimbra.localhost';
const cookie = () => `${server.cookie.name}=${server.cookie.value}`;

type Headers = Record<string, string | undefined>;

function send(path: string, headers: Headers): Promise<IncomingMessage> {
  const defined = Object.fromEntries(Object.entries(headers).filter(([, value]) => value !== undefined));
  return new Promise((resolve, reject) => {
    const outgoing = request({ port: server.port, path, headers: defined as Record<string, string> });
    outgoing.once('response', resolve).once('upgrade', resolve).once('error', reject).end();
  });
}

async function ask(path: string, headers: Headers): Promise<[number | undefined, string]> {
  const response = await send(path, headers);
  return [response.statusCode, response.statusCode === 101 ? '' : await text(response)];
}

test("our own engine gets pages and local files, and the handlers get URLs in the host's form", async () => {
  const ours = { host: HOST, cookie: cookie(), 'sec-fetch-site': 'same-origin' };
  expect(await ask('/index.html?a=1', ours)).toEqual([200, 'glimbra-app://renderer/index.html?a=1 cookie:null']);
  expect(await ask('/glimbra-local/material/m_1?thumb=1', { ...ours, range: 'bytes=0-1' })).toEqual([
    206,
    'glimbra-local://material/m_1?thumb=1 bytes=0-1',
  ]);
});

test.each([
  ['a program without the cookie', { cookie: undefined }],
  ['a program with a guessed cookie', { cookie: 'glimbra-shell=guess' }],
  ['a website that found the port', { cookie: undefined, origin: 'https://example.com' }],
  ['a website whose name resolves to this machine', { host: 'example.com' }],
  ['a foreign page in our engine', { origin: 'http://evil.glimbra.localhost' }],
  ['an image or frame in a foreign page', { 'sec-fetch-site': 'same-site' }],
])('%s gets nothing', async (_, changes) => {
  const headers = { host: HOST, cookie: cookie(), ...changes };
  expect(await ask('/index.html', headers)).toEqual([403, 'Forbidden']);
  const upgrade = { connection: 'upgrade', upgrade: 'websocket', origin: `http://${HOST}` };
  await expect(ask('/glimbra-shell/bridge?ticket', { ...upgrade, ...headers })).rejects.toThrow();
  expect(sockets).toEqual([]);
});

test('only our own window is told to retry, because a retry by a foreign frame would count as our own request', async () => {
  const isToldToRetry = async (headers: Headers) =>
    (await send('/index.html', { host: HOST, ...headers })).resume().headers.refresh !== undefined;
  expect(await isToldToRetry({ 'sec-fetch-site': 'none' })).toBe(true);
  expect(await isToldToRetry({ 'sec-fetch-site': 'cross-site' })).toBe(false);
  expect(await isToldToRetry({ 'sec-fetch-site': 'same-site', cookie: cookie() })).toBe(false);
});

test('even the empty start page is refused under another host name', async () => {
  const { pathname: path } = new URL(server.addStartPage({ title: 'A & <B>', background: '#000' }));
  expect(await ask(path, { host: HOST })).toEqual([200, expect.stringContaining('<title>A &#38; &#60;B&#62;</title>')]);
  expect(await ask(path, { host: `127.0.0.1:${server.port}` })).toEqual([403, 'Forbidden']);
});

test('a socket must name our origin, and is refused without one', async () => {
  const upgrade = { host: HOST, cookie: cookie(), connection: 'upgrade', upgrade: 'websocket' };
  await expect(ask('/glimbra-shell/bridge?ticket', upgrade)).rejects.toThrow();
  expect(await ask('/glimbra-shell/bridge?ticket', { ...upgrade, origin: `http://${HOST}` })).toEqual([101, '']);
  expect(sockets).toEqual(['/glimbra-shell/bridge?ticket']);
});

test('a development run forwards requests for pages and their sockets, but not for local files', async () => {
  const upstream = createServer((incoming, outgoing) => {
    outgoing.end(`${incoming.url} ${incoming.headers.host} cookie:${incoming.headers.cookie}`);
  });
  upstream.on('upgrade', (incoming, socket) => {
    socket.end(`HTTP/1.1 101 ${incoming.url}\r\nConnection: upgrade\r\nUpgrade: websocket\r\n\r\n`);
  });
  await new Promise<void>((done) => upstream.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(upstream.address() as AddressInfo).port}`;

  expect(urlMapper.toEngine(`${origin}/desktop`)).toBe(`http://${HOST}/desktop`);
  expect(urlMapper.toHost(`http://${HOST}/desktop/`)).toBe(`${origin}/desktop/`);
  const ours = { host: HOST, cookie: cookie(), origin: `http://${HOST}` };
  expect(await ask('/main.tsx', ours)).toEqual([200, `/main.tsx ${origin.slice(7)} cookie:undefined`]);
  expect((await ask('/desktop', { ...ours, 'sec-fetch-dest': 'document' }))[0]).toBe(302);
  expect((await ask('/?token=1', { ...ours, connection: 'upgrade', upgrade: 'websocket' }))[0]).toBe(101);
  expect(await ask('/glimbra-local/material/m_1', ours)).toEqual([206, 'glimbra-local://material/m_1 null']);

  await new Promise((done) => upstream.close(done));
  expect((await ask('/main.tsx', ours))[0]).toBe(502);
});
