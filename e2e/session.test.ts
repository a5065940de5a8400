// The whole life of a session, as the user and the service see it.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '@/desktop/shell/find-browser.mjs';
import { type Service, startService } from '@/service';
import { type App, endApps, eventually, startApp } from './app';
import { enterAsGuest } from './user';

const REFRESH = '/api/auth/desktop/refresh-session';

const tools = mkdtempSync(join(tmpdir(), 'glimbra-tools-'));
const openedUrlFile = join(tools, 'opened');
let service: Service;
let systemBrowser: Browser;
let app: App;
let page: Page;

beforeAll(async () => {
  service = await startService();
  // The test takes the place of the system's browser.
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${openedUrlFile}'\n`, { mode: 0o755 });
  systemBrowser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
  await start();
});
afterAll(async () => {
  await endApps();
  await systemBrowser.close();
  await service.close();
  rmSync(tools, { recursive: true, force: true });
});

async function start(): Promise<void> {
  const env = { GLIMBRA_API_BASE_URL: service.origin, PATH: `${tools}${delimiter}${process.env.PATH}` };
  app = startApp({ env, folder: app?.folder });
  page = await app.page();
}

const button = (name: string | RegExp) => page.getByRole('button', { name });
/** Other areas also have a button to sign in. */
const inHeader = (name: string) => page.getByTestId('editor-header').getByRole('button', { name });
const shows = (text: string | RegExp) => page.getByText(text).first().waitFor();

/** Resolves to the URL that the application has opened in the browser. */
async function readOpenedUrl(): Promise<string> {
  const url = await eventually('the browser opens', () => readFileSync(openedUrlFile, 'utf8'));
  rmSync(openedUrlFile);
  return url;
}

/** Acts as the user in the browser, once the application has opened it. */
async function inBrowser(act: (site: Page) => Promise<unknown>): Promise<void> {
  const site = await systemBrowser.newPage();
  await site.goto(await readOpenedUrl());
  await act(site);
  await site.getByText('You can close this page').waitFor();
  await site.close();
}

const signInAs = (email: string) =>
  inBrowser(async (site) => {
    await site.getByLabel('Account').selectOption(email);
    await site.getByRole('button', { name: 'Sign in' }).click();
  });

const SECRETS = /glimbra_session=\w|user_(pro|free)\.dev_/;

/** Requests the balance through the host, and resolves to the status of the response. */
async function requestBalance(): Promise<number | undefined> {
  const [status, response] = await page.evaluate(async () => {
    const request = { url: '/api/credits/balance', method: 'GET', headers: {}, body: { kind: 'empty' } } as const;
    return Promise.all([window.glimbra?.app.getStatus(), window.glimbra?.api.request(request)]);
  });
  expect(JSON.stringify([status, response?.headers])).not.toMatch(SECRETS);
  return response?.status;
}

test('a sign-in can be cancelled in the application or in the browser, and started again', async () => {
  await button('Sign in with Glimbra').click();
  const url = await readOpenedUrl();
  await button('Waiting for browser...').click();
  expect(await readOpenedUrl()).toBe(url);
  await enterAsGuest(page);

  await page.evaluate(() => localStorage.setItem('glimbra-tutorial-state', '{"completedVersion":1}'));
  await inHeader('Sign In').click();
  await inHeader('Waiting...').waitFor();
  await inBrowser((site) => site.getByRole('link', { name: 'Cancel' }).click());
  await inHeader('Sign In').click();
  await signInAs('pro@glimbra.example');
  await shows('Glimbra App is connected to your account.');
  await button(/^Pro/).waitFor();
});

test('an expired session is renewed, even if the service fails at first', async () => {
  service.expireSession();
  expect(await requestBalance()).toBe(200);
  service.expireSession();
  service.answerNext({ path: REFRESH, status: 500, body: 'out of order' });
  // The failure goes to the first request, which may be one of the page's own.
  const renewals = () => service.requests({ path: REFRESH }).length;
  const before = renewals();
  await eventually('the service has refused to renew the session, and then has done it', async () => {
    const status = await requestBalance();
    return status === 200 && renewals() - before >= 2;
  });
});

test('after a restart, the user is signed in before the service has responded', async () => {
  await app.end();
  service.delay({ path: REFRESH, ms: 60_000 });
  await start();
  await button(/^Pro/).waitFor();
  expect(await requestBalance()).toBe(200);
});

test('a device that is revoked elsewhere is signed out, and the user is told why', async () => {
  service.revokeDevice();
  await requestBalance();
  await shows('This Desktop device was removed from your Glimbra account.');
  await button('Sign in with Glimbra').click();
  await signInAs('free@glimbra.example');
  await button(/^Free/).waitFor();

  await app.end();
  service.revokeDevice();
  await start();
  await shows('Your Desktop sign-in expired.');
  await button('Sign in with Glimbra').waitFor();
});

test('signing out works without the service', async () => {
  await button('Sign in with Glimbra').click();
  await signInAs('pro@glimbra.example');
  await button(/^Pro/).click();
  service.answerNext({ path: REFRESH, status: 0, times: 99 });
  service.answerNext({ path: '/api/auth/desktop/revoke-device', status: 0, times: 99 });
  service.answerNext({ path: '/api/auth/sign-out', status: 0, times: 99 });
  await page.getByRole('menuitem', { name: 'Sign Out' }).click();
  await button('Sign in with Glimbra').waitFor();
});

test('the logs contain no secrets', async () => {
  const log = readFileSync(join(app.folder, 'logs/glimbra-desktop.log'), 'utf8');
  expect(log + app.output).not.toMatch(SECRETS);
});
