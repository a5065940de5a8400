import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import type { AgentMessage } from '@/lib/agent/records';
import { useAgentStore } from '@/stores/agent';
import { AgentConversationView, type AgentConversationViewProps } from './AgentConversationView';
import { AgentMarkdown } from './AgentMarkdown';
import { formatCost } from './AiToolStatusRow';

beforeEach(() => useAgentStore.getState().resetAgent());

const ignore = () => {};
const IDLE_PROPS: AgentConversationViewProps = {
  messages: [],
  streamingContent: '',
  isStreaming: false,
  pendingCardToolCall: null,
  activeCard: null,
  streamingToolCalls: new Map(),
  onCardSelect: ignore,
  onCardSkip: ignore,
  onActiveCardSelect: ignore,
  onActiveCardDismiss: ignore,
};
const show = (props: Partial<AgentConversationViewProps>) =>
  render(<AgentConversationView {...IDLE_PROPS} {...props} />, { wrapper: TestLanguage });
const call = (id: string, name: string, args = {}) => ({ id, name, arguments: args });

test("a model's text cannot run code, load images from other servers or replace the page", async () => {
  const content = [
    '<img src=x onerror="window.hacked = true"><script>window.hacked = true</script>',
    '[run](javascript:window.hacked=true) [near](/settings) [top](#top) [mail](mailto:a@b.example)',
    '![far](https://elsewhere.example/seen.png) ![other](/api/user/delete)',
    '[site](HTTPS://icons.example/a)',
  ].join('\n\n');
  const { container } = await render(<AgentMarkdown content={content} />, { wrapper: TestLanguage });
  const links = [...container.querySelectorAll('a')];
  expect(links.map((link) => link.getAttribute('href'))).toEqual(['mailto:a@b.example', 'HTTPS://icons.example/a']);
  expect(links[1]).toMatchObject({ target: '_blank', rel: 'noopener noreferrer', referrerPolicy: 'no-referrer' });
  expect(container.querySelectorAll('img, script')).toHaveLength(0);
  expect(container.textContent).toContain('run near top');
  expect('hacked' in window).toBe(false);
});

test('line breaks in tables are shown, though models write them as HTML', async () => {
  const content = '| Colors |\n|---|\n| Red<br>Blue |';
  const { container } = await render(<AgentMarkdown content={content} />, { wrapper: TestLanguage });
  expect(container.querySelector('td')?.innerHTML).toBe('Red<br>\nBlue');
});

test.each([
  ['quotes', '> '],
  ['lists', '- '],
  ['emphasis marks', '**a _b '],
  ['links', '['],
])('thousands of nested %s do not break the rest of the text', async (_, mark) => {
  const content = `Before\n\n${mark.repeat(20)}few\n\n${mark.repeat(5000)}many\n\n**After**`;
  const messages: AgentMessage[] = [{ id: '1', role: 'assistant', content }];
  const { container } = await show({ messages });
  await expect.element(page.getByText('After')).toBeVisible();
  expect(container.querySelector('strong')?.textContent).toBe('After');
  expect(container.textContent).toContain(`${mark.repeat(5000)}many`);
});

test('screen readers hear a new response once it is complete, but not the messages of an opened conversation', async () => {
  const log = page.getByRole('log');
  const messages: AgentMessage[] = [{ id: '1', role: 'user', content: 'A lamp' }];
  const view = await show({ messages });
  await expect.element(log).toHaveAttribute('aria-live', 'off');
  const update = (props: Partial<AgentConversationViewProps>) =>
    view.rerender(<AgentConversationView {...IDLE_PROPS} {...props} />);
  await update({ messages, isStreaming: true, streamingContent: 'Here' });
  await expect.element(page.getByText('Here')).toBeVisible();
  await expect.element(log).toHaveTextContent(/^A lamp$/);
  await update({ messages: [...messages, { id: '2', role: 'assistant', content: 'Here it is.' }] });
  await expect.element(log).toHaveTextContent('A lampHere it is.');
  await expect.element(log).toHaveAttribute('aria-live', 'polite');
});

test('screen readers hear the question of a card in the text, but not its options', async () => {
  const options = [{ id: 'calm', label: 'Calm' }];
  const choice = { selectionMode: 'single', allowSkip: true, layout: 'list' } as const;
  await show({ activeCard: { id: '1', type: 'question', question: 'Which direction?', options, ...choice } });
  const findLive = (text: string) => page.getByText(text).element().closest('[aria-live]')?.getAttribute('aria-live');
  expect([findLive('Which direction?'), findLive('Calm')]).toEqual(['polite', 'off']);
});

test('tool calls are listed with their status, and cards only by their answers', async () => {
  const toolCalls = [
    call('search', 'web_search'),
    call('image', 'generate_image'),
    call('late', 'edit_image'),
    call('ask', 'ask_question', { options: [{ id: 'sea', label: 'The sea {#0ea5e9}' }] }),
    call('skip', 'ask_style'),
  ];
  const messages: AgentMessage[] = [
    { id: '1', role: 'assistant', content: 'Wait.\n```card\n{"question":"Who?","options":["a"]}\n```', toolCalls },
    {
      id: '2',
      role: 'tool',
      content: '',
      toolResults: [
        { toolCallId: 'search', result: { success: false, error: 'No network' } },
        { toolCallId: 'ask', result: { type: 'single', selected: 'sea' } },
        { toolCallId: 'skip', result: { type: 'skipped' } },
      ],
    },
    { id: '3', role: 'assistant', content: '**Not** bold', metadata: { uiVariant: 'error' } },
  ];
  const execution = { toolCallId: 'image', toolName: 'generate_image', startedAt: 0, imageCount: 4, completedCount: 1 };
  useAgentStore.getState().setAIToolExecution('image', { ...execution, status: 'executing' });
  await show({ messages });
  await expect.element(page.getByText('Generating (1/4)...')).toBeVisible();
  const rows = page.getByRole('listitem').elements();
  expect(rows.map((row) => [row.getAttribute('data-agent-tool-call'), row.getAttribute('data-tool-status')])).toEqual([
    ['image', 'executing'],
    ['search', 'failed'],
    ['late', 'incomplete'],
  ]);
  expect(rows[1]?.textContent).toBe('Web SearchFailedNo network');
  await expect.element(page.getByText('The sea', { exact: true })).toBeVisible();
  await expect.element(page.getByText('**Not** bold')).toBeVisible();
  useAgentStore.setState({ messages: messages.slice(0, 1), isStreaming: true });
  await expect.element(page.getByRole('listitem').last()).toHaveTextContent('Running');
  useAgentStore.getState().updateAIToolExecution('image', { status: 'completed', cost: 250 });
  await expect.element(page.getByText('2.50 credits')).toBeVisible();
  expect([100, 300, 0].map(formatCost)).toEqual(['1 credit', '3 credits', '0 credits']);
});

test('a new message does not render the older ones again', async () => {
  let renderCount = 0;
  const old: AgentMessage = {
    id: '1',
    role: 'assistant',
    toolCalls: [call('search', 'web_search')],
    get content() {
      renderCount += 1;
      return 'Wait.';
    },
  };
  const view = await show({ messages: [old] });
  const before = renderCount;
  const next: AgentMessage = { id: '2', role: 'assistant', content: 'Next', toolCalls: [call('later', 'web_search')] };
  await view.rerender(<AgentConversationView {...IDLE_PROPS} messages={[old, next]} />);
  await expect.element(page.getByText('Next')).toBeVisible();
  expect(renderCount).toBe(before);
  const result: AgentMessage = {
    id: '3',
    role: 'tool',
    content: '',
    toolResults: [{ toolCallId: 'search', result: { success: true } }],
  };
  await view.rerender(<AgentConversationView {...IDLE_PROPS} messages={[old, next, result]} />);
  await expect.element(page.getByText('Completed')).toBeVisible();
});

test('a chosen model is shown by its display name', async () => {
  const toolCalls = [call('ask', 'ask_model')];
  const answer = { type: 'single', selected: 'gpt-image-2.6-sunburst-medium', label: 'gpt-image-2.6-sunburst-medium' };
  await show({
    messages: [
      { id: '1', role: 'assistant', content: '', toolCalls },
      { id: '2', role: 'tool', content: '', toolResults: [{ toolCallId: 'ask', result: answer }] },
    ],
  });
  await expect.element(page.getByText('GPT Image 2.6 Sunburst Medium')).toBeVisible();
});

test('a turn shows its partial output', async () => {
  const view = await show({ isStreaming: true });
  await expect.element(page.getByText('Thinking...')).toBeVisible();
  await view.rerender(
    <AgentConversationView {...IDLE_PROPS} isStreaming streamingContent={'Well\n```Card\n{"question"'} />,
  );
  await expect.element(page.getByText('Preparing options...')).toBeVisible();
  expect(page.getByText('Well').query()).toBeNull();
  const partialArguments = { question: 'Which light?', options: [{ label: 'Dusk' }, {}] };
  const streamingToolCalls = new Map([[0, { id: 'a', name: 'ask_question', partialArguments }]]);
  await view.rerender(<AgentConversationView {...IDLE_PROPS} isStreaming streamingToolCalls={streamingToolCalls} />);
  await expect.element(page.getByText('Loading options...')).toBeVisible();
  await expect.element(page.getByText('Option 2')).toBeVisible();
});
