import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AIWebSocketProvider } from '@/client/ai/AIWebSocketProvider';
import { type FakeHost, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import type { AgentMessage } from '@/lib/agent/records';
import { sampleGroup, sampleImage } from '@/lib/agent/testing/sample-group';
import { useAgentStore } from '@/stores/agent';
import { sampleSession } from '@/stores/testing/test-session';
import { AgentChat } from './AgentChat';
import { useAgentChatState } from './chat/chat-state';

const store = useAgentStore.getState;
const createMessage = (role: AgentMessage['role'], index: number): AgentMessage => ({
  id: String(index),
  role,
  content: `${role} ${index}. One clear shape, few colours, and enough contrast.`,
});

const question = { question: 'Which light?', options: ['Dawn', 'Dusk'].map((label) => ({ id: label, label })) };
const multiple = { ...question, selectionMode: 'multiple' };
const multipleInText = { type: 'content', content: `\`\`\`card\n${JSON.stringify(multiple)}\n\`\`\`` };
const call = (name: string, args: object) => ({ type: 'tool_call', toolCall: { id: name, name, arguments: args } });

let host: FakeHost;
/** The agent's responses, one for each turn. One with a status is a refusal. */
let turns: Readonly<Record<string, unknown>>[];

/** Fakes the event stream: each turn arrives as a single chunk. */
function streamTurns() {
  let isRead = true;
  return {
    'api.openStream': () => {
      isRead = false;
      return { status: Number(turns[0]?.status ?? 200), statusText: '', headers: {} };
    },
    'api.readStream': () => {
      if (isRead) return { done: true };
      isRead = true;
      const text = `data: ${JSON.stringify(turns.shift() ?? {})}\n\ndata: [DONE]\n\n`;
      return { done: false, data: new TextEncoder().encode(text) };
    },
    'api.cancelStream': undefined,
  };
}

beforeEach(async () => {
  store().resetAgent();
  const closed = { phase: 'closed', updatedAt: 1 } as const;
  host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({}),
    'aiJobs.getState': closed,
    ...streamTurns(),
  });
  await render(
    <TestLanguage>
      <AIWebSocketProvider>
        <div className="flex h-150 max-h-screen w-160">
          <AgentChat session={sampleSession('ada')} agentAuthToken="token" />
        </div>
      </AIWebSocketProvider>
    </TestLanguage>,
  );
});

it('stays scrolled to the end until the user scrolls up', async () => {
  const box = () => document.querySelector('[data-agent-messages]') as HTMLElement;
  const getRest = () => box().scrollHeight - box().clientHeight - box().scrollTop;
  store().setMessages(Array.from({ length: 60 }, (_, index) => createMessage(index % 2 ? 'assistant' : 'user', index)));
  await expect.element(page.getByText(/^assistant 59/)).toBeInViewport();
  store().setIsStreaming(true);
  store().appendStreamingContent('More and more. '.repeat(200));
  await expect.poll(() => box().textContent).toContain('More and more');
  await expect.poll(getRest).toBeLessThan(2);

  const toEnd = page.getByRole('button', { name: 'Scroll to latest message' });
  expect(toEnd.query()).toBeNull();
  box().scrollTop = 300;
  await expect.element(toEnd).toBeVisible();
  store().appendStreamingContent('And on. '.repeat(200));
  await expect.poll(() => box().textContent).toContain('And on');
  expect(box().scrollTop).toBe(300);
  await toEnd.click();
  await expect.poll(getRest).toBeLessThan(2);
  expect(toEnd.query()).toBeNull();
});

it('shows the question of a tall card in a low window, and its choices in the lowest', async () => {
  store().setMessages([createMessage('user', 1)]);
  store().setPendingCardToolCall({ id: 'style', name: 'ask_style', arguments: {} });
  await expect.element(page.getByRole('button', { name: 'None of these / Skip' })).toBeInViewport({ ratio: 1 });
  await expect.element(page.getByRole('heading', { name: 'Styles' })).toBeInViewport({ ratio: 1 });
  await page.viewport(700, 340); // a laptop with text at 200 %
  onTestFinished(() => page.viewport(1360, 900));
  await expect.element(page.getByRole('button', { name: 'Flat' })).toBeInViewport();
});

it('explains the daily limit, and disables the composer, once the limit is reached', async () => {
  const text = page.getByRole('textbox');
  await expect.element(text).toBeEnabled();
  const resetAt = Date.UTC(2027, 0, 1);
  useAgentChatState.setState({ dailyLimit: { limit: 50, count: 50, remaining: 0, resetAt, timeZone: 'Nowhere/Land' } });
  await expect.element(page.getByText("You've used all 50 AI interactions for today.")).toBeVisible();
  await expect.element(text).toBeDisabled();
  expect(text.element().getAttribute('placeholder')).toContain('limit has been reached');
});

it('keeps an example prompt that could not be sent', async () => {
  turns = [{ status: 500 }];
  const example = page.getByTestId('agent-chat-empty').getByRole('button').first();
  const prompt = example.element().textContent;
  await example.click();
  await expect.element(page.getByText('HTTP 500')).toBeVisible();
  await expect.element(page.getByRole('textbox')).toHaveValue(prompt);
});

it.each([
  ['a tool', call('ask_question', multiple)],
  ['the text', multipleInText],
])('keeps the choices when the answer to a card from %s could not be sent', async (_, turn) => {
  turns = [turn, { status: 500 }, { type: 'content', content: 'A fine choice.' }];
  await userEvent.keyboard('ask{Enter}');
  await page.getByRole('button', { name: 'Dusk' }).click();
  const confirm = page.getByRole('button', { name: 'Confirm selection' });
  await confirm.click();
  await expect.element(page.getByText('HTTP 500')).toBeVisible();
  await confirm.click();
  await expect.element(page.getByText('A fine choice.')).toBeVisible();
  expect(confirm.query()).toBeNull();
  expect(store().messages.at(-2)?.content).toContain('Dusk');
});

it('keeps the category when the choice of a usage could not be sent', async () => {
  turns = [call('ask_usage', {}), { status: 500 }];
  await userEvent.keyboard('ask{Enter}');
  await page.getByRole('button', { name: 'App' }).click();
  const weather = page.getByRole('button', { name: 'Weather' });
  await weather.click();
  await expect.element(page.getByText('HTTP 500')).toBeVisible();
  await expect.element(weather).toBeVisible();
});

it('shows a question without choices when the agent asks it again', async () => {
  turns = [multipleInText, multipleInText];
  await userEvent.keyboard('ask{Enter}');
  await page.getByRole('button', { name: 'Dusk' }).click();
  await page.getByRole('button', { name: 'Confirm selection' }).click();
  await expect.poll(() => store().messages.length).toBe(4);
  await expect.element(page.getByText('0 selected')).toBeVisible();
});

it('can be used by keyboard alone', async () => {
  turns = [call('ask_question', question), { type: 'content', content: 'A fine choice.' }];
  const text = page.getByRole('textbox');
  await expect.element(text).toHaveFocus();
  await userEvent.keyboard('ask{Enter}');
  await expect.element(page.getByText('Which light?')).toBeVisible();
  await expect.poll(() => document.activeElement?.textContent).toContain('Which light?');
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.element(page.getByText('A fine choice.')).toBeVisible();
  await expect.element(text).toHaveFocus();
  expect(store().messages.map(({ content }) => content)).toEqual([
    'ask',
    '',
    JSON.stringify({ type: 'single', selected: 'Dusk', label: 'Dusk' }),
    'A fine choice.',
  ]);
});

it.each([
  ['Completed', 'downloaded', { canceled: false, path: '/icons.zip', bytesWritten: 1 }],
  ['Cancelled', 'cancelled', { canceled: true, path: null, bytesWritten: 0 }],
])('saves an export where the user chooses, and reports the outcome to the agent: %s', async (shown, status, saved) => {
  turns = [call('trigger_export', { imageRef: 'current' }), { type: 'content', content: 'There you are.' }];
  host.respond('api.request', ({ url }) =>
    sampleResponse(url.endsWith('/execute') ? { success: true, result: { imageId: 'image1', platform: 'web' } } : {}),
  );
  host.respond('files.saveBinary', saved);
  store().setCurrentConversationId('c');
  store().setMaterialGroups([sampleGroup([sampleImage('image1')])]);
  await userEvent.keyboard('export{Enter}');
  await expect.element(page.getByText('There you are.')).toBeVisible();
  await expect.element(page.getByText(shown)).toBeVisible();
  expect(host.calls('files.saveBinary')).toMatchObject([[{ suggestedName: 'glimbra-web.zip' }]]);
  const [, request] = host.calls('api.openStream').at(-1) ?? [];
  expect(request?.body).toMatchObject({ text: expect.stringContaining(`"status":"${status}"`) });
});
