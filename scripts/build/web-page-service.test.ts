import { once } from 'node:events';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { type Service, startService } from '@/service';
import { webPageServicePlugin } from './web-page-service';

let service: Service;
let server: ViteDevServer;
let origin: string;

beforeAll(async () => {
  service = await startService();
  vi.stubEnv('GLIMBRA_API_BASE_URL', service.origin);
  server = await createServer({
    configFile: false,
    logLevel: 'silent',
    root: import.meta.dirname,
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    optimizeDeps: { noDiscovery: true },
    plugins: [webPageServicePlugin()],
  });
  await server.listen();
  origin = new URL(server.resolvedUrls?.local[0] ?? '').origin;
});

afterAll(async () => {
  await server?.close();
  await service?.close();
  vi.unstubAllEnvs();
});

const request = (path: string, page: string, body?: object) =>
  fetch(origin + path, {
    redirect: 'manual',
    method: body ? 'POST' : 'GET',
    headers: { Referer: origin + page, ...(body && { 'Content-Type': 'application/json' }) },
    body: body && JSON.stringify(body),
  });

test.each([
  ['/gallery/web.html?workspace=iconset', '/api/auth/config', 200],
  ['/gallery/web.html', '/pricing', 200],
  // A page of the service that the editor links to.
  ['/checkout?productId=one', '/api/auth/config', 200],
  // The desktop application's pages must send their requests through the host.
  ['/desktop/', '/api/auth/config', 404],
  ['/gallery/ai.html', '/api/auth/config', 404],
])('a request from %s for %s gets status %i', async (page, path, status) => {
  expect((await request(path, page)).status).toBe(status);
});

test("redirects from the site's first page to the editor", async () => {
  const response = await request('/?credits_success=true', '/gallery/web.html');
  expect(response.headers.get('location')).toBe('/gallery/web.html?credits_success=true');
  expect((await request('/', '/desktop/')).status).not.toBe(302);
});

test('proxies the job socket only for users who are signed in', async () => {
  const url = `${origin.replace('http', 'ws')}/api/ai/jobs/ws`;
  const refused = new WebSocket(url);
  const [error] = await once(refused, 'error');
  expect(String(error)).toContain('404');

  const account = { email: 'pro@glimbra.example', password: 'Password1' };
  const signedIn = await request('/api/auth/sign-in/email', '/gallery/web.html', account);
  const cookie = signedIn.headers.getSetCookie()[0]?.split(';')[0] ?? '';
  const socket = new WebSocket(url, { headers: { Cookie: cookie, Origin: origin } });
  await once(socket, 'open');
  socket.close();
  await once(socket, 'close');
});
