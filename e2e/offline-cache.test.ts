// The web site's service worker in a real browser, with a small server in place of the site.
import { readFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { findBrowser } from '@/desktop/shell/find-browser.mjs';

const script = readFileSync('public/sw.js');
const IMAGE = '/api/static/image/';

let requests: string[] = [];
let isOnline = true;

const site = createServer(({ url = '/', method }, response) => {
  if (url === '/sw.js') return respond(response, { 'Content-Type': 'text/javascript' }, script);
  if (url === '/') return respond(response, { 'Content-Type': 'text/html' }, '<!doctype html><title>Site</title>');
  requests.push(`${method} ${url}`);
  if (!isOnline) return response.destroy();
  const headers = url.includes('private') ? { 'Cache-Control': 'private, no-store' } : { 'Cache-Control': 'max-age=0' };
  respond(response, headers, url);
});

function respond(response: ServerResponse, headers: Record<string, string>, body: string | Buffer) {
  response.writeHead(200, headers).end(body);
}

let page: Page;
let origin = '';

beforeAll(async () => {
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  const browser = await chromium.launch({ executablePath: findBrowser() });
  page = await browser.newPage();
  await page.goto(origin);
  await page.evaluate(async () => {
    await Promise.all(['glimbra-images-v10', 'glimbra-models-v1', 'other'].map((name) => caches.open(name)));
    const controlled = new Promise((resolve) => navigator.serviceWorker.addEventListener('controllerchange', resolve));
    await navigator.serviceWorker.register('/sw.js');
    await controlled;
  });
  return async () => {
    await browser.close();
  };
});
afterAll(() => site.close());
beforeEach(() => {
  requests = [];
  isOnline = true;
});

const get = (path: string) => page.evaluate((url) => fetch(url).then((response) => response.text()), path);
const sendToWorker = (message: unknown) =>
  page.evaluate((data) => navigator.serviceWorker.controller?.postMessage(data), message);
const countEntries = (name: string) =>
  page.evaluate(async (cache) => (await (await caches.open(cache)).keys()).length, name);

test('a new version deletes the caches of older ones, and no others', async () => {
  expect(await page.evaluate(() => caches.keys())).toEqual(['other']);
});

test.each([
  ['/assets/index-1a2b.js', true],
  ['/favicon-32.png', true],
  ['/fonts/inter.woff2', true],
  ['/fonts/inter.eot', false],
  ['/settings', false],
  ['/api/materials', false],
  [`${IMAGE}rocket`, true],
  [`${IMAGE}rocket?thumb=1`, true],
  [`${IMAGE}private`, false],
])('decides whether to cache %s: %s', async (path, isKept) => {
  const isRequested = async () => {
    const before = requests.length;
    expect(await get(path)).toBe(path);
    return requests.length > before;
  };
  expect(await isRequested()).toBe(true);
  await expect.poll(isRequested, { timeout: 20_000 }).toBe(!isKept);
});

test("many images at once stay within the limit; a preloaded image isn't requested again", async () => {
  await sendToWorker({ type: 'CLEAR_CACHE' });
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual(['other']);
  await page.evaluate(
    (folder) => Promise.all(Array.from({ length: 95 }, (_, index) => fetch(`${folder}${index}`))),
    IMAGE,
  );
  await expect.poll(() => countEntries('glimbra-images-v11'), { timeout: 20_000 }).toBe(80);

  await sendToWorker({ type: 'PRELOAD_IMAGE', url: `${IMAGE}ahead?thumb=1` });
  await expect.poll(() => countEntries('glimbra-thumbnails-v11')).toBe(1);
  requests = [];
  await get(`${IMAGE}ahead?thumb=1`);
  expect(requests).toEqual([]);
});

test('a `no-store` request is never served from the cache', async () => {
  const path = `${IMAGE}moon?thumb=1`;
  await sendToWorker({ type: 'PRELOAD_IMAGE', url: path });
  await expect.poll(() => page.evaluate(async (url) => Boolean(await caches.match(url)), path)).toBe(true);
  requests = [];
  await page.evaluate((url) => fetch(url, { cache: 'no-store' }), path);
  expect(requests).toEqual([`GET ${path}`]);
});

test('without a connection, images get the response "Offline", and all other requests fail in the page', async () => {
  isOnline = false;
  const offline = page.waitForResponse((response) => response.url().endsWith('/gone'));
  await page.evaluate((url) => {
    new Image().src = url;
  }, `${IMAGE}gone`);
  const response = await offline;
  expect([response.status(), response.statusText()]).toEqual([503, 'Offline']);
  await expect(get('/assets/gone.js')).rejects.toThrow('Failed to fetch');
});
