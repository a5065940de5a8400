// What it costs a page to ask the service by the host's road: the same answers by `universalFetch` and by the page's own
// `fetch`, in the built application.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { endApps, startApp } from '../../e2e/app';
import startScreen from '../../e2e/screen';

const SMALL = '{"credits":1250}';
const LARGE = Buffer.alloc(20_000_000, 1);

export async function run(): Promise<void> {
  const endScreen = await startScreen();
  const server = createServer((request, response) => {
    response.setHeader('Access-Control-Allow-Origin', '*'); // for the page's own requests
    response.end(request.url === '/api/large' ? LARGE : SMALL);
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  try {
    const page = await startApp({ env: { GLIMBRA_API_BASE_URL: origin } }).page();
    await page.evaluate(await buildRoad());
    const small = await compare(page, `${origin}/api/small`, 300);
    console.log(`  small answer     ${small.road.toFixed(1)} ms, by fetch ${small.own.toFixed(1)} ms`);
    console.log(`  difference       ${(small.road - small.own).toFixed(1)} ms (goal 3)`);
    const large = await compare(page, `${origin}/api/large`, 15);
    console.log(`  20 MB            ${large.road.toFixed(0)} ms, by fetch ${large.own.toFixed(0)} ms`);
    console.log(`  ratio            ${(large.road / large.own).toFixed(1)} (goal 6)`);
  } finally {
    await endApps();
    server.close();
    await endScreen();
  }
}

/** The pages' own module, under the name `road`. */
async function buildRoad(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: {
      write: false,
      lib: {
        entry: resolve(import.meta.dirname, '../../desktop/bridge/universal-fetch.page.ts'),
        name: 'road',
        formats: ['iife'],
      },
    },
  });
  const [bundle] = [result].flat();
  if (!bundle || !('output' in bundle)) throw new Error('The road was not built.');
  return `${bundle.output[0].code}; globalThis.road = road; undefined`;
}

/** The middle time of each way, in turns, as the machine's other work comes and goes. */
const compare = (page: Page, url: string, count: number): Promise<{ readonly road: number; readonly own: number }> =>
  page.evaluate(`(async () => {
    const time = async (ask) => {
      const start = performance.now();
      await (await ask(${JSON.stringify(url)})).arrayBuffer();
      return performance.now() - start;
    };
    const times = { road: [], own: [] };
    for (let i = 0; i < ${count}; i++) {
      times.road.push(await time(road.universalFetch));
      times.own.push(await time(fetch));
    }
    const middle = (list) => list.sort((a, b) => a - b)[list.length >> 1];
    return { road: middle(times.road), own: middle(times.own) };
  })()`);
