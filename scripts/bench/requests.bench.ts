// The cost of sending a page's requests through the host: times the same responses by `universalFetch` and by the
// page's own `fetch`, in the built application.
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { startScreen } from '../../desktop/shell/testing/screen';
import { type App, endApps, eventually, startApp } from '../../e2e/app';
import { buildPageScript } from '../../e2e/page-script';

const SMALL = '{"credits":1250}';
const LARGE = Buffer.alloc(20_000_000, 1);

const TIMEOUT_MS = 180_000;

interface Target {
  readonly url: string;
  readonly webSocketDebuggerUrl: string;
}

interface Times {
  /** By `universalFetch`, through the host. */
  readonly viaHost: number;
  /** By the page's own `fetch`. */
  readonly direct: number;
}

export async function run(): Promise<void> {
  const endScreen = await startScreen();
  let report = (_times: string) => {};
  const server = createServer(async (request, response) => {
    response.setHeader('Access-Control-Allow-Origin', '*'); // for the page's own requests
    if (request.url === '/report') report(await text(request));
    response.end(request.url?.endsWith('/large') ? LARGE : SMALL);
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  try {
    const app = startApp({ env: { GLIMBRA_API_BASE_URL: origin } });
    const reported = new Promise<string>((done) => {
      report = done;
    });
    const fetchScript = await buildPageScript('desktop/bridge/universal-fetch.page.ts');
    const script = `${fetchScript}; void (${measure})(probe.universalFetch, ${JSON.stringify(origin)})`;
    const disconnect = await runInPage(app, script);
    const { small, large }: { small: Times; large: Times } = JSON.parse(
      await Promise.race([reported, failAfter(TIMEOUT_MS)]),
    );
    disconnect();
    console.log(`  small response   ${small.viaHost.toFixed(1)} ms, by fetch ${small.direct.toFixed(1)} ms`);
    console.log(`  difference       ${(small.viaHost - small.direct).toFixed(1)} ms (goal 3)`);
    console.log(`  20 MB            ${large.viaHost.toFixed(0)} ms, by fetch ${large.direct.toFixed(0)} ms`);
    console.log(`  ratio            ${(large.viaHost / large.direct).toFixed(1)} (goal 6)`);
  } finally {
    await endApps();
    server.close();
    await endScreen();
  }
}

/**
 * Runs a script in the application's page, and lets it send requests to other servers. Uses no browser driver because
 * that would receive a copy of all responses. Returns a function that ends the connection, and with it that permission.
 */
async function runInPage(app: App, script: string): Promise<() => void> {
  const debuggerUrl = await eventually('the page has loaded', async () => {
    const [port] = readFileSync(join(app.folder, 'engine/main/DevToolsActivePort'), 'utf8').split('\n');
    const targets = (await (await fetch(`http://127.0.0.1:${port}/json`)).json()) as Target[];
    return targets.find(({ url }) => url.endsWith('/index.html'))?.webSocketDebuggerUrl;
  });
  const socket = new WebSocket(debuggerUrl);
  await once(socket, 'open');
  const send = async (method: string, params: object = {}) => {
    socket.send(JSON.stringify({ id: 1, method, params }));
    const [message] = await once(socket, 'message');
    return JSON.parse(String(message)).result?.result?.value as unknown;
  };
  await send('Page.setBypassCSP', { enabled: true });
  await send('Page.reload');
  const isReady = `'glimbra' in window && document.readyState === 'complete'`;
  await eventually('the page has loaded anew', () => send('Runtime.evaluate', { expression: isReady }));
  await send('Runtime.evaluate', { expression: script });
  return () => socket.close();
}

/**
 * Runs in the page. The two ways alternate because the load of the machine varies, and the median counts. The page's
 * direct requests go to URLs outside `/api` because the host intercepts those within.
 */
const measure = `async (universalFetch, origin) => {
  const time = async (request, path) => {
    const start = performance.now();
    await (await request(origin + path)).arrayBuffer();
    return performance.now() - start;
  };
  const middle = (times) => times.sort((a, b) => a - b)[times.length >> 1];
  const compare = async (path, count) => {
    const [viaHost, direct] = [[], []];
    for (let i = 0; i < count; i++) {
      viaHost.push(await time(universalFetch, path));
      direct.push(await time(fetch, path.replace('/api', '')));
    }
    return { viaHost: middle(viaHost), direct: middle(direct) };
  };
  await new Promise((done) => setTimeout(done, 2000));
  const body = JSON.stringify({ small: await compare('/api/small', 300), large: await compare('/api/large', 15) });
  await fetch(origin + '/report', { method: 'POST', body });
}`;

async function failAfter(milliseconds: number): Promise<never> {
  await wait(milliseconds);
  throw new Error('The page reports nothing.');
}
