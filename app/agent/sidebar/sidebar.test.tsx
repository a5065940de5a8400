import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { sampleGroup, sampleImage } from '@/lib/agent/testing/sample-group';
import { useAgentStore } from '@/stores/agent';
import { useAgentChatState } from '../chat/chat-state';
import { ConversationSidebar } from './ConversationSidebar';
import { describeConversationDate } from './conversation-date';

const store = useAgentStore.getState;

beforeEach(() => {
  store().resetAgent();
  useAgentChatState.setState({ dailyLimit: null });
  store().setConversations(['Lamp', 'Boat'].map((title) => ({ id: title, title, updatedAt: '2026-12-01T10:00:00Z' })));
});

/** Serves conversations of 150 messages. Those in `held` load only once `release` is called. */
async function open(held: readonly string[] = []) {
  const releases: (() => void)[] = [];
  const urls: string[] = [];
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': async ({ url, method }: RemoteApiRequest) => {
      urls.push(`${method} ${url}`);
      const [, id = ''] = /conversations\/(\w+)/.exec(url) ?? [];
      if (held.includes(id)) await new Promise<void>((resolve) => releases.push(resolve));
      const offset = Number(new URL(url, 'http://x').searchParams.get('offset'));
      const messages = Array.from({ length: offset === 0 ? 100 : 50 }, (_, index) => ({
        id: `${id}${offset + index}`,
        role: 'user',
        content: id,
      }));
      return sampleResponse({ messages, pagination: { hasMore: offset === 0 }, materialGroups: [] });
    },
  });
  await render(
    <ConversationSidebar userId="ada" isOpen onClose={() => {}} listError={false} onRetryList={() => {}} />,
    {
      wrapper: TestLanguage,
    },
  );
  return { host, urls, release: () => releases.map((release) => release()) };
}
const row = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });

test('the conversation that was clicked last is shown, even if an earlier one loads later', async () => {
  const { urls, release } = await open(['Lamp']);
  await row('Lamp').click();
  await row('Boat').click();
  await expect.poll(() => store().messages.length).toBe(150);
  release();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(store()).toMatchObject({ currentConversationId: 'Boat', messagesLoading: false, error: null });
  expect(store().messages[149]?.id).toBe('Boat149');
  const count = urls.length;
  await row('Boat').click();
  expect(urls).toHaveLength(count);
});

test('a conversation that failed to load can be retried, even after a failed deletion', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { host } = await open();
  host.respond('api.request', { ...sampleResponse({}), ok: false, status: 500 });
  await row('Boat').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to delete conversation');
  await row('Lamp').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to load conversation');
  expect(store()).toMatchObject({ error: 'Failed to load conversation', messagesLoading: false });
  host.respond('api.request', sampleResponse({ messages: [{ id: 'm', role: 'user', content: 'Hi' }] }));
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect.poll(() => store().messages.length).toBe(1);
  expect(store().error).toBeNull();
});

test('opening a conversation selects its newest images, but no icon set', async () => {
  const { host } = await open();
  const iconSet = { version: 1, name: 'Camp', icons: ['tent'], appearance: 'monochrome' } as const;
  const generationMeta = { userDescription: '', usage: null, subUsage: null, styles: [], iconSet };
  const materialGroups = [
    sampleGroup([sampleImage('old')], { createdAt: '2026-12-01' }),
    sampleGroup([sampleImage('new')], { createdAt: '2026-12-02' }),
    sampleGroup([{ ...sampleImage('set'), generationMeta }], { createdAt: '2026-12-03' }),
  ];
  host.respond('api.request', sampleResponse({ materialGroups }));
  await row('Lamp').click();
  await expect.poll(() => store().selectedGroupIndex).toBe(1);
});

test('a malformed tool call in a stored message is repaired', async () => {
  const { host } = await open();
  const toolCalls = [{ id: 'q', name: 'Ask-Question', arguments: '{"question":"Which?","options":["Dawn","Dus' }];
  host.respond('api.request', sampleResponse({ messages: [{ id: 'm', role: 'assistant', toolCalls }] }));
  await row('Lamp').click();
  await expect
    .poll(() => store().messages[0]?.toolCalls)
    .toEqual([{ id: 'q', name: 'ask_question', arguments: { question: 'Which?', options: ['Dawn', 'Dus'] } }]);
});

test('a conversation that was deleted elsewhere can be removed', async () => {
  const { host } = await open();
  host.respond('api.request', sampleResponse({ error: 'Conversation not found' }, 404));
  await row('Lamp').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await expect.poll(() => store().conversations.map(({ id }) => id)).toEqual(['Boat']);
});

test('a question locks the list, unless its answer has failed or the daily limit is reached', async () => {
  await open();
  store().setPendingCardToolCall({ id: 'ask', name: 'ask_question', arguments: {} });
  await expect.element(row('Lamp')).toBeDisabled();
  const failure = { id: 'e', role: 'assistant', content: 'Not found', metadata: { uiVariant: 'error' } } as const;
  store().addMessage(failure);
  await expect.element(row('Lamp')).toBeEnabled();
  store().clearMessages();
  await expect.element(row('Lamp')).toBeDisabled();
  useAgentChatState.setState({ dailyLimit: { limit: 5, count: 5, remaining: 0, resetAt: 0, timeZone: 'UTC' } });
  await row('Lamp').click();
  await expect.poll(() => store().currentConversationId).toBe('Lamp');
});

test('dates are formatted by how many hours ago they were', () => {
  const now = Date.parse('2026-12-30T12:00:00Z');
  const describe = (hours: number) =>
    describeConversationDate(new Date(now - hours * 3_600_000).toISOString(), 'Yesterday', now);
  expect(describe(25)).toBe('Yesterday');
  expect(describe(23)).toMatch(/\d\d:\d\d/);
  expect(describe(24 * 3)).toMatch(/^\p{L}+\.?$/u);
  expect(describe(24 * 9)).toMatch(/21/);
});
