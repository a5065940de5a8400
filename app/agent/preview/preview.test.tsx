import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { takeFromPreviousPage } from '@/client/page/next-page';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiResponse } from '@/desktop/shared/remote-api';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { sampleGroup, sampleImage } from '@/lib/agent/testing/sample-group';
import { useAgentStore } from '@/stores/agent';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { openEditor } from '../header/open-editor';
import { AgentPreviewPanel } from './AgentPreviewPanel';

vi.mock('../header/open-editor', () => ({ openEditor: vi.fn() }));

const store = useAgentStore.getState;

beforeEach(() => {
  vi.mocked(openEditor).mockClear();
  useSessionStore.getState().setSession(sampleSession('ada'));
  store().resetAgent();
  store().setCurrentConversationId('c');
  const images = ['image0', 'image1'].map((id) => sampleImage(id));
  store().setMaterialGroups([sampleGroup(images, { prompt: 'A striped lighthouse at sea' })]);
});

const editorState = { workspace: 'app-icon', sourceImageId: 'source', sourceImageUrl: '/api/static/image/source' };
const exportResponse = sampleResponse({ success: true, exportedMaterial: { id: 'x' }, editorState });

async function open(response: RemoteApiResponse | Promise<RemoteApiResponse>) {
  const host = installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }), 'api.request': () => response });
  await render(<AgentPreviewPanel />, { wrapper: TestLanguage });
  return host;
}

test('an image is opened in the editor with the style of its preview', async () => {
  await open(exportResponse);
  store().updatePreviewState({ iconScale: 60 });
  await expect.element(page.getByText('group 1 - A striped lighthouse...')).toBeVisible();
  await page.getByRole('button', { name: 'Generated image 2' }).click();
  await page.getByRole('button', { name: 'Open in Editor' }).click();
  await vi.waitFor(() => expect(openEditor).toHaveBeenCalledWith({}));
  expect(takeFromPreviousPage('agent-image')).toMatchObject({
    userId: 'ada',
    id: 'source',
    aiImageId: 'image1',
    displayName: 'A striped lighthouse at sea',
    style: { iconScale: 60 },
  });
});

test('opening another conversation cancels the handoff to the editor', async () => {
  let respond = (_: RemoteApiResponse) => {};
  await open(
    new Promise((resolve) => {
      respond = resolve;
    }),
  );
  await page.getByRole('button', { name: 'Open in Editor' }).click();
  await expect.element(page.getByText('Exporting...')).toBeVisible();
  store().setCurrentConversationId('other');
  await expect.element(page.getByRole('button', { name: 'Open in Editor' })).toBeVisible();
  respond(exportResponse);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(openEditor).not.toHaveBeenCalled();
  expect(takeFromPreviousPage('agent-image')).toBeNull();
});

test('a menu action refers to the image in the next message', async () => {
  await open(exportResponse);
  await page.getByRole('button', { name: 'Image actions' }).first().click();
  await page.getByRole('menuitem', { name: 'Vectorize' }).click();
  await expect
    .poll(() => store().composerRequest)
    .toEqual({ imageId: 'image0', prompt: 'Convert the referenced image to SVG.' });
  expect(store().selectedImageId).toBe('image0');
});
