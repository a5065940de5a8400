// The agent's page with the stand-in service. The usual build lacks this page, so the tests make their own.
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { createBuilder } from 'vite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Service, startService } from '@/service';
import { endApps } from './app';
import { startSignedIn } from './signed-in';
import { dropFile } from './user';

const PROJECT = resolve(import.meta.dirname, '..');
const BUILD = resolve(PROJECT, 'dist/with-agent');

let service: Service;
beforeAll(async () => {
  service = await startService();
  vi.stubEnv('VITE_GLIMBRA_AGENT_MODE', 'true');
  vi.stubEnv('NODE_ENV', 'production'); // with the test runner's value, pages would be slow
  const toOutput = (folder: string) => ({ build: { outDir: resolve(BUILD, folder) } });
  const builder = await createBuilder({
    configFile: resolve(PROJECT, 'vite.config.ts'),
    root: resolve(PROJECT, 'app'),
    logLevel: 'error',
    environments: { client: toOutput('.desktop-renderer'), host: toOutput('host'), bridge: toOutput('host') },
  });
  await builder.buildApp();
  vi.unstubAllEnvs();
});
afterAll(async () => {
  await endApps();
  await service.close();
});

const startWithAgent = () =>
  startSignedIn(service, undefined, { launcher: process.execPath, args: [resolve(BUILD, 'host/main.js')] });

async function openAgent(page: Page): Promise<void> {
  await page.getByTestId('editor-mode-switcher').getByRole('button', { name: 'Agent' }).click();
  await page.getByTestId('agent-chat-empty').waitFor();
}

async function sendMessage(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox').fill(text);
  await page.keyboard.press('Enter');
}

test('the agent’s image opens in the editor, where undo brings back the previous work', async () => {
  const { page } = await startWithAgent();
  const scale = page.getByRole('spinbutton', { name: 'Scale' });
  await page.getByTestId('editor-header').waitFor();
  await dropFile(page, resolve(import.meta.dirname, '../public/logo-256.png'));
  await scale.fill('70');
  await scale.press('Enter');

  await openAgent(page);
  await sendMessage(page, 'A lighthouse');
  await page.getByRole('button', { name: 'Generated image 2' }).waitFor();

  await sendMessage(page, 'ask');
  await page.getByRole('button', { name: 'It is safe' }).click();
  await page.getByText('The step "ask question" is done.').waitFor();
  await sendMessage(page, 'position');
  await page.getByText('The step "update icon position" is done.').waitFor();

  await page.getByRole('button', { name: 'Open in Editor' }).click();
  await page.getByTestId('editor-header').waitFor();
  await expect.poll(() => scale.inputValue()).toBe('100');
  await page.keyboard.press('Control+z');
  await expect.poll(() => scale.inputValue()).toBe('70');
});

test('a repeated order for a new icon is paid only once', async () => {
  const path = '/api/ai/queue';
  service.reset();
  const { page } = await startWithAgent();
  await openAgent(page);
  await sendMessage(page, 'Draw a set');
  const dialog = page.getByRole('alertdialog');
  const confirm = () => dialog.getByRole('button', { name: /^Regenerate/ }).click();
  const openConfirmation = async () => {
    await page.getByRole('button', { name: 'Actions: home' }).click();
    await page.getByRole('menuitem', { name: /^Regenerate/ }).click();
    await dialog.waitFor();
  };
  const listIds = () =>
    service.requests({ path }).map(({ body }) => (body as { readonly requestId?: string }).requestId);
  await page.getByText('495.50').waitFor(); // both sheets are ordered
  const before = listIds().length;
  service.holdJobs({ hold: true }); // once the new icon is shown, a repeated order is a new one
  service.answerNext({ path, status: 0, afterEffect: true, times: 2 });
  await openConfirmation();
  await confirm();
  await dialog.getByText('No connection to Glimbra').waitFor();
  await page.keyboard.press('Escape');
  await openConfirmation();
  await confirm();
  await dialog.waitFor({ state: 'detached' });
  const ids = listIds().slice(before);
  expect([ids.length, new Set(ids).size]).toEqual([3, 1]);

  // The price rises while the dialog is open.
  await openConfirmation();
  service.setPrice({ model: 'gpt-image-2.6-flare-medium', costMultiplier: 3 });
  await confirm();
  await dialog.getByText('Price updated.').waitFor();
  await dialog.getByText('3.00 credits').waitFor();
  await confirm();
  await dialog.waitFor({ state: 'detached' });
});
