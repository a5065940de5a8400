import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShell, type TestShell } from '../testing/test-shell';

let running: TestShell;
let service: Server;
let origin: string;

beforeAll(async () => {
  // Responds with the header that it received, and refuses one URL.
  service = createServer(({ url, headers }, response) => {
    response.setHeader('access-control-allow-origin', headers.origin ?? '*');
    response.setHeader('access-control-allow-headers', 'x-device');
    response.setHeader('X-Auth', 'revoked');
    response.statusCode = url === '/api/forbidden' ? 403 : 200;
    response.end(String(headers['x-device']));
  });
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done));
  origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  running = await startTestShell();
});
afterAll(async () => {
  await running.close();
  service.close();
});

test('the hook sees all requests to the service, including those of workers, and can be replaced at any time', async () => {
  const seen: unknown[] = [];
  const setHook = (device: string) =>
    running.shell.setRequestHook({
      origin,
      beforeRequest: (url): Record<string, string> => (url.endsWith('/api/plain') ? {} : { 'X-Device': device }),
      onResponse: ({ url, status, headers }) => seen.push([url.slice(origin.length), status, headers['x-auth']]),
    });
  running.shell.setRequestHook({ origin: 'https://elsewhere.example', beforeRequest: () => ({}), onResponse() {} });
  const loaded = running.nextReport();
  const { page } = running.open(
    running.addPage(`<script type="module">
      const ask = (path) => fetch('${origin}' + path).then((response) => response.text());
      const askInWorker = (path) => new Promise((resolve) => {
        const code = "fetch('${origin}" + path + "').then((r) => r.text()).then((text) => postMessage(text))";
        const worker = new Worker(URL.createObjectURL(new Blob([code])));
        worker.onmessage = ({ data }) => resolve(data);
      });
      transport.on('ask', async (paths) => report(await Promise.all([...paths.map(ask), askInWorker('/api/worker')])));
      report('loaded');
    </script>`),
  );
  await loaded;
  const ask = (...paths: string[]) => {
    const responses = running.nextReport();
    page.send('ask', paths);
    return responses;
  };

  await setHook('one');
  expect(await ask('/api/forbidden', '/api/plain', '/other')).toEqual(['one', 'undefined', 'undefined', 'one']);
  expect(seen.sort()).toEqual([
    ['/api/forbidden', 403, 'revoked'],
    ['/api/plain', 200, 'revoked'],
    ['/api/worker', 200, 'revoked'],
  ]);
  await setHook('two');
  expect(await ask('/api/again')).toEqual(['two', 'two']);
});
