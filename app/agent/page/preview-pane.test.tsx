import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useAgentStore } from '@/stores/agent';
import { PreviewPane } from './PreviewPane';

const store = useAgentStore.getState;

beforeEach(async () => {
  store().resetAgent();
  installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }), 'api.request': sampleResponse({}) });
  await page.viewport(1100, 720);
  await render(
    <div className="relative flex h-150">
      <textarea aria-label="Text" className="flex-1" />
      <PreviewPane userId="ada" />
    </div>,
    { wrapper: TestLanguage },
  );
});

const pane = () => page.getByRole('complementary', { name: 'Preview' });
const opener = () => page.getByRole('button', { name: 'Preview', exact: true });

test.each(['{Escape}', 'm'])('a tool opens the preview without taking the focus, and %s closes it', async (key) => {
  const text = page.getByRole('textbox', { name: 'Text' });
  await text.click();
  store().setIsPreviewCollapsed(false);
  await expect.element(page.getByText('Generated images will appear here')).toBeVisible();
  await expect.element(text).toHaveFocus();
  await userEvent.keyboard(key);
  await expect.element(opener()).toBeVisible();
});

test('the preview takes the focus when the user opens it, and returns it to the button when closed', async () => {
  await page.getByRole('textbox', { name: 'Text' }).click();
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(pane()).toHaveFocus();
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(opener()).toHaveFocus();
  expect(page.getByRole('tooltip').filter({ hasText: 'Preview' }).query()).toBeNull(); // would cover the user's menu
});

test('the preview closes when a question appears, and then only the user can open it', async () => {
  const isOpen = () => !store().isPreviewCollapsed;
  const ask = (id: string) => store().setPendingCardToolCall({ id, name: 'ask_color', arguments: {} });
  store().setIsPreviewCollapsed(false);
  ask('call_1');
  expect(isOpen()).toBe(false);
  store().setWorkspace('iconset');
  expect(isOpen()).toBe(false);
  await opener().click();
  expect(isOpen()).toBe(true);
  ask('call_2');
  expect(isOpen()).toBe(false);
  store().clearPendingCardToolCall();
  store().setIsPreviewCollapsed(false);
  expect(isOpen()).toBe(true);
});
