import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createIconSetGenerationHandler, registerIconSetGenerationHandler } from '@/client/iconset/generation-handlers';
import { IconSetGenerationRunner } from '@/client/iconset/generation-runner';
import { openHostedPage, stubLocalStorage } from '@/client/testing/hosted-page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { DEFAULT_AGENT_PREVIEW_STATE } from '@/lib/agent/preview-state';
import type { AgentMessage } from '@/lib/agent/records';
import { openTestService } from '@/service/testing/test-service';
import { useAgentStore } from '@/stores/agent';
import { useCreditsStore } from '@/stores/credits';
import { getSessionUserId } from '@/stores/session';
import { AgentChatEngine } from './chat-engine';
import { useAgentChatState } from './chat-state';
import { startAgentChat } from './start-chat';

const LONG_TIMEOUT = { timeout: 30_000, interval: 20 };
const EXECUTE = '/api/agent/tools/execute';
const CHAT = '/api/agent/chat';
const store = useAgentStore.getState;

const service = await openTestService();
let engine: AgentChatEngine;
let close: () => void;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  await openHostedPage(service);
  await openPage();
});
afterEach(async () => {
  vi.useRealTimers();
  close();
  await endTestHosts();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

async function openPage() {
  const { token } = await (await universalFetch('/api/agent/auth-token')).json();
  engine = new AgentChatEngine({
    userId: getSessionUserId() ?? '',
    agentAuthToken: token,
    registry: { registerPrediction: () => {}, unregisterPrediction: () => {} },
    getTexts: () => ({ language: 'en', imageUnavailable: 'No such image', sendFailed: 'Not sent' }),
  });
  const endChat = startAgentChat(engine);
  const endPolling = engine.dispatcher.jobs.startPolling(30);
  close = () => {
    endPolling();
    endChat();
    store().resetAgent();
  };
}

/** Opens a conversation in the same steps as the conversation list. */
async function openConversation(id: string) {
  store().resetConversation();
  store().setCurrentConversationId(id);
  store().setMessagesLoading(true);
  const read = async (path: string) => (await universalFetch(path)).json();
  const { messages } = await read(`/api/agent/conversations/${id}/messages?limit=100`);
  const { materialGroups } = await read(`/api/agent/materials?conversationId=${id}`);
  store().setMessages(messages);
  store().setMaterialGroups(materialGroups);
  store().setMessagesLoading(false);
}

const isIdle = () => !store().isStreaming && engine.dispatcher.queue.length === 0;
const settle = () => expect.poll(isIdle, LONG_TIMEOUT).toBe(true);
const sendMessage = async (text: string) => {
  expect(await engine.sendAgentMessage(text)).toBe(true);
  await settle();
};
const lastText = () => store().messages.findLast(({ content }: AgentMessage) => content)?.content;
const images = () =>
  store().materialGroups.flatMap(({ iterations }) => iterations.flatMap((iteration) => iteration.images));
const sent = (path: string) => service.requests({ path }).map(({ body }) => body as Record<string, unknown>);
const countSent = (path: string) => service.requests({ path }).length;

it('generates the requested images, and reports their completion to the agent', async () => {
  await sendMessage('A friendly rocket');
  expect(images()).toHaveLength(2);
  expect(lastText()).toBe('The step "generate image" is done.');
  expect([...store().aiToolExecutions.values()]).toMatchObject([{ status: 'completed', completedCount: 2 }]);
  await expect.poll(() => store().conversations, LONG_TIMEOUT).toMatchObject([{ title: 'A friendly rocket' }]);
  await expect.poll(() => useCreditsStore.getState().balance, LONG_TIMEOUT).toBeLessThan(50_000);
});

it('does not run out of connections during a long series of turns', async () => {
  await sendMessage('#chain');
  expect(store().messages.filter(({ role }) => role === 'tool')).toHaveLength(6);
});

it.each([
  ['#error', 'The model could not be reached. Please try again.', undefined],
  ['#loop', expect.stringContaining('the model got stuck'), 'model_loop_detected'],
  ['#blocked', 'This request is against the content policy.', undefined],
  ['#cut', 'The response was interrupted. Please try again.', undefined],
])('shows once why a turn failed, and is ready for the next message: %s', async (text, shown, errorCode) => {
  await sendMessage(text);
  const errors = store().messages.filter(({ metadata }) => metadata?.uiVariant === 'error');
  expect(errors.map(({ content, metadata }) => [content, metadata?.errorCode])).toEqual([[shown, errorCode]]);
  expect(store()).toMatchObject({ streamingContent: '', isStreaming: false });
});

describe('a question', () => {
  const ask = async () => {
    await engine.sendAgentMessage('ask me');
    await expect.poll(() => store().pendingCardToolCall?.name, LONG_TIMEOUT).toBe('ask_question');
    await expect.poll(() => store().isStreaming, LONG_TIMEOUT).toBe(false);
    const call = store().pendingCardToolCall;
    if (!call) throw new Error('Nothing was asked.');
    return call;
  };

  it('waits for the answer, and returns it as the result of the tool call', async () => {
    await engine.answerToolCard(await ask(), 'safe');
    await settle();
    expect(lastText()).toBe('The step "ask question" is done.');
    expect(sent(CHAT).at(-1)).toMatchObject({
      interactionSource: 'card_response',
      toolResults: [{ result: { type: 'single', selected: 'safe', label: 'It is safe' } }],
    });
  });

  it('is shown again when the service refuses the answer', async () => {
    const call = await ask();
    const { messages } = store();
    service.answerNext({ path: CHAT, status: 500, body: { error: 'Busy' } });
    await engine.skipToolCard(call);
    expect(store().pendingCardToolCall).toBe(call);
    expect(store().messages.map(({ content }) => content)).toEqual([
      ...messages.map((message) => message.content),
      'Busy',
    ]);
    await engine.skipToolCard(call);
    await settle();
    expect(store().pendingCardToolCall).toBeNull();
  });

  it("in the agent's text stays open until the user sends a message", async () => {
    await sendMessage('card');
    const card = store().activeCard;
    expect(card).toMatchObject({ question: 'Which direction do you like?' });
    if (card) await engine.answerInlineCard(card, 'bold');
    await settle();
    expect(store().activeCard).toBeNull();
    expect(store().messages.at(-2)?.content).toMatch(/^Card response \[.+\]: I selected: Bold \(bold\)$/);
  });
});

it('sends refused tool results again after the next message', async () => {
  for (const ms of [1, 300]) service.delay({ path: CHAT, ms });
  await engine.sendAgentMessage('background');
  await expect.poll(() => countSent(CHAT), LONG_TIMEOUT).toBe(2);
  service.answerNext({ path: CHAT, status: 503 });
  await expect.poll(lastText, LONG_TIMEOUT).toBe('HTTP 503');
  const [, refused] = sent(CHAT);
  expect(refused?.toolResults).toMatchObject([{ result: { success: true } }]);
  await sendMessage('#error');
  expect(
    sent(CHAT)
      .slice(2)
      .map(({ toolResults }) => toolResults),
  ).toContainEqual(refused?.toolResults);
  expect(store().messages.filter(({ toolResults }) => toolResults)).toHaveLength(1);
});

it('continues the same conversation, even when stopped before the service has sent its id', async () => {
  service.delay({ path: CHAT, ms: 500 });
  void engine.sendAgentMessage('background');
  await expect.poll(() => countSent(CHAT), LONG_TIMEOUT).toBe(1);
  engine.stopAgentResponse();
  expect(store().isStreaming).toBe(false);
  await sendMessage('background');
  const { conversations } = await (await universalFetch('/api/agent/conversations?limit=50&offset=0')).json();
  const begun = conversations.filter(({ title }: { title: string }) => title === 'background');
  expect(begun).toMatchObject([{ id: store().currentConversationId }]);
  expect(sent(CHAT)[1]?.conversationId).toBe(store().currentConversationId);
});

it('shows nothing after a stop, even if the whole response arrives at once', async () => {
  const events = [
    { type: 'conversation', conversationId: 'late' },
    { type: 'content', content: 'Too late' },
  ];
  const body = [...events.map((event) => JSON.stringify(event)), '[DONE]'].map((data) => `data: ${data}\n\n`).join('');
  service.delay({ path: CHAT, ms: 200 });
  service.answerNext({ path: CHAT, status: 200, body });
  const sending = engine.sendAgentMessage('background');
  engine.stopAgentResponse();
  await sending;
  await expect.poll(() => store().currentConversationId, LONG_TIMEOUT).toBe('late');
  expect(store().messages.map(({ role }) => role)).toEqual(['user']);
});

/** Makes the agent call these tools after the next message. */
function callNext(calls: readonly object[]) {
  const events = [...calls.map((toolCall) => JSON.stringify({ type: 'tool_call', toolCall })), '[DONE]'];
  service.answerNext({ path: CHAT, status: 200, body: events.map((data) => `data: ${data}\n\n`).join('') });
}

it('tells the agent that a stop has prevented a paid call', async () => {
  await sendMessage('background');
  callNext([
    { id: 'first', name: 'web_search', arguments: { query: 'boats' } },
    { id: 'second', name: 'generate_image', arguments: { customPrompt: 'A boat' } },
  ]);
  service.delay({ path: EXECUTE, ms: 300 });
  await engine.sendAgentMessage('Look for boats, and draw one');
  await expect.poll(() => countSent(EXECUTE), LONG_TIMEOUT).toBe(1);
  engine.stopAgentResponse();
  await sendMessage('background');
  const getReported = () => sent(CHAT).map(({ toolResults }) => toolResults);
  const result = { success: false, error: 'The user stopped this step.' };
  await expect.poll(getReported, LONG_TIMEOUT).toContainEqual([{ toolCallId: 'second', result }]);
  expect(countSent(EXECUTE)).toBe(1);
});

it('continues nothing that the user has stopped when the conversation is reopened', async () => {
  await sendMessage('background');
  const calls = [
    { id: 'first', name: 'web_search', arguments: { query: 'boats' } },
    { id: 'second', name: 'generate_image', arguments: { customPrompt: 'A boat' } },
  ];
  const id = store().currentConversationId ?? '';
  const message: AgentMessage = { id: 'last', role: 'assistant', content: '', toolCalls: calls };
  const chats = countSent(CHAT);
  engine.stopAgentResponse();
  close();
  await openPage();
  const messages = { messages: [{ id: 'first', role: 'user', content: 'Look for boats, and draw one' }, message] };
  service.answerNext({ path: `/api/agent/conversations/${id}/messages`, status: 200, body: messages });
  await openConversation(id);
  await expect
    .poll(() => engine.dispatcher.queue, LONG_TIMEOUT)
    .toMatchObject([{ pendingAsyncToolCallIds: new Set() }]);
  expect([countSent(CHAT) - chats, countSent(EXECUTE)]).toEqual([0, 0]);
  await sendMessage('background');
  const result = { success: false, error: 'The user stopped this step.' };
  expect(sent(CHAT).at(-1)?.toolResults).toEqual([{ toolCallId: 'second', result }]);
});

describe('a paid image', () => {
  it.each([
    ['was lost', { status: 0 }],
    ['came from a proxy', { status: 200, body: '<html>Welcome' }],
    ['was an error, although the job was queued', { status: 500 }],
    ['was "too many requests", although the job was queued', { status: 429 }],
  ])('is not ordered twice when the response %s', async (_, response) => {
    service.answerNext({ path: EXECUTE, afterEffect: true, ...response });
    await sendMessage('A friendly rocket');
    const ids = sent(EXECUTE).map(({ toolCall }) => (toolCall as { id: string }).id);
    expect(ids.length).toBeGreaterThan(1);
    expect(new Set(ids).size).toBe(1);
    expect(images()).toHaveLength(2);
  });

  it('arrives despite a stop, and is reported to the agent with the next message', async () => {
    service.delay({ path: EXECUTE, ms: 300 });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => countSent(EXECUTE), LONG_TIMEOUT).toBe(1);
    engine.stopAgentResponse();
    expect(store().isStreaming).toBe(false);
    await expect.poll(() => images().length, LONG_TIMEOUT).toBe(2);
    expect(countSent(CHAT)).toBe(1);
    await sendMessage('background');
    const reported = sent(CHAT).flatMap(({ toolResults }) => (toolResults ?? []) as { result: { result?: object } }[]);
    expect(reported.filter(({ result }) => result.result && 'imageIds' in result.result)).toHaveLength(1);
  });

  it('is reported again when the service has refused the results', async () => {
    service.holdJobs({ hold: true });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => engine.dispatcher.queue.length, LONG_TIMEOUT).toBe(1);
    service.answerNext({ path: CHAT, status: 500 });
    service.holdJobs({ hold: false });
    await expect.poll(() => lastText(), LONG_TIMEOUT).toBe('HTTP 500');
    await sendMessage('#error');
    expect(lastText()).toBe('The step "generate image" is done.');
  });

  it('is resumed when the conversation is reopened, even if the first request for its jobs fails', async () => {
    service.holdJobs({ hold: true });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => engine.dispatcher.queue.length, LONG_TIMEOUT).toBe(1);
    const id = store().currentConversationId ?? '';
    close();
    await openPage();
    service.answerNext({ path: '/api/ai/predictions', method: 'GET', status: 500 });
    await openConversation(id);
    await expect.poll(() => engine.dispatcher.queue.length, LONG_TIMEOUT).toBe(1);
    service.holdJobs({ hold: false });
    await settle();
    expect(images()).toHaveLength(2);
    expect(countSent(EXECUTE)).toBe(1);
    expect(lastText()).toBe('The step "generate image" is done.');
  });

  it('is resumed when the page was closed while a slow service was processing the order', async () => {
    service.delay({ path: EXECUTE, ms: 1500 });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => countSent(EXECUTE), LONG_TIMEOUT).toBe(1);
    const id = store().currentConversationId ?? '';
    close();
    await openPage();
    await openConversation(id);
    await settle();
    expect(images()).toHaveLength(2);
    expect(countSent(EXECUTE)).toBe(1);
    expect(lastText()).toBe('The step "generate image" is done.');
  });

  it('is ordered again with the same payload when no order had arrived before the page was closed', async () => {
    service.answerNext({ path: EXECUTE, status: 0, times: 2 });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => countSent(EXECUTE), LONG_TIMEOUT).toBe(1);
    const id = store().currentConversationId ?? '';
    close();
    await openPage();
    await openConversation(id);
    await settle();
    expect(images()).toHaveLength(2);
    expect(new Set(sent(EXECUTE).map((body) => JSON.stringify(body))).size).toBe(1);
    expect(lastText()).toBe('The step "generate image" is done.');
  });

  it('is not ordered after a stop when no order had arrived before the page was closed', async () => {
    service.answerNext({ path: EXECUTE, status: 0, times: 2 });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => countSent(EXECUTE), LONG_TIMEOUT).toBe(1);
    engine.stopAgentResponse();
    const id = store().currentConversationId ?? '';
    close();
    const orders = countSent(EXECUTE);
    await openPage();
    await openConversation(id);
    await expect
      .poll(() => engine.dispatcher.queue, LONG_TIMEOUT)
      .toMatchObject([{ toolResults: [{ result: { error: 'The user stopped this step.' } }] }]);
    expect(countSent(EXECUTE)).toBe(orders);
  });

  it('does not count as lost when the conversation is left and reopened while the order is in flight', async () => {
    service.delay({ path: EXECUTE, ms: 600 });
    await engine.sendAgentMessage('A friendly rocket');
    await expect.poll(() => store().aiToolExecutions.size, LONG_TIMEOUT).toBe(1);
    const id = store().currentConversationId ?? '';
    store().resetConversation();
    await openConversation(id);
    await settle();
    expect(images()).toHaveLength(2);
    expect(lastText()).toBe('The step "generate image" is done.');
  });

  it('is given up once the service no longer has its job', async () => {
    service.holdJobs({ hold: true });
    await engine.sendAgentMessage('A friendly rocket');
    service.answerNext({ path: '/api/ai/predictions', status: 500, times: 9 });
    service.answerNext({ path: '/api/ai/predictions', status: 200, body: { predictions: [] }, times: 5 });
    await settle();
    expect([...store().aiToolExecutions.values()]).toMatchObject([{ status: 'failed' }]);
    expect(store().materialGroups).toEqual([]);
    expect(lastText()).toBe('The step "generate image" did not work: This job no longer exists..');
  });

  it('can be edited while another image of its job is still being drawn', async () => {
    await sendMessage('A friendly rocket');
    service.holdJobs({ hold: true });
    await engine.sendAgentMessage('A boat');
    await expect.poll(() => engine.dispatcher.queue.length, LONG_TIMEOUT).toBe(1);
    const running = await universalFetch(`/api/ai/predictions?conversationId=${store().currentConversationId}`);
    const [{ predictionId }] = (await running.json()).predictions;
    await service.endJob({ predictionId, status: 'completed' });
    await expect.poll(() => images().length, LONG_TIMEOUT).toBe(3);
    await engine.sendAgentMessage('edit it');
    await expect.poll(() => engine.dispatcher.queue.length, LONG_TIMEOUT).toBe(2);
    service.holdJobs({ hold: false });
    await settle();
    const counts = store().materialGroups.map(({ iterations }) =>
      iterations.map((iteration) => iteration.images.length),
    );
    expect(counts).toEqual([[2], [2, 1]]);
  });

  it('is not mistaken for the previous one when the same response also edits it', async () => {
    await sendMessage('A friendly rocket');
    callNext([
      { id: 'drawing', name: 'generate_image', arguments: { customPrompt: 'A boat' } },
      { id: 'edit', name: 'edit_image', arguments: { imageRef: 'current', prompt: 'In blue' } },
    ]);
    await sendMessage('A boat, and make it blue');
    expect(store().materialGroups).toMatchObject([{ iterations: { length: 1 } }, { iterations: { length: 1 } }]);
    expect(sent(CHAT).at(-1)?.toolResults).toMatchObject([
      { toolCallId: 'edit', result: { success: false, error: expect.stringContaining('use an image id') } },
      { toolCallId: 'drawing', result: { success: true } },
    ]);
  });

  it('can be edited twice in the same response, but not exported before the edits are done', async () => {
    await sendMessage('A friendly rocket');
    callNext([
      { id: 'blue', name: 'edit_image', arguments: { imageRef: 'current', prompt: 'In blue' } },
      { id: 'red', name: 'edit_image', arguments: { imageRef: 'current', prompt: 'In red' } },
      { id: 'export', name: 'trigger_export', arguments: { imageRef: 'current', platform: 'web' } },
    ]);
    await sendMessage('Make it blue and red, and export it');
    const results = sent(CHAT).at(-1)?.toolResults as { toolCallId: string; result: { success: boolean } }[];
    expect(Object.fromEntries(results.map(({ toolCallId, result }) => [toolCallId, result.success]))).toEqual({
      blue: true,
      red: true,
      export: false,
    });
    expect(sent(EXECUTE).map(({ toolCall }) => (toolCall as { name: string }).name)).not.toContain('trigger_export');
  });

  it('leaves the selected image current until it succeeds, and for good if it fails', async () => {
    await sendMessage('A friendly rocket');
    await sendMessage('A tent');
    const selectedImageId = images().at(-1)?.aiImageId ?? '';
    store().setSelectedImageId(selectedImageId);
    service.holdJobs({ hold: true });
    for (const text of ['A boat', 'edit it']) {
      await engine.sendAgentMessage(text);
      await expect.poll(() => store().isStreaming, LONG_TIMEOUT).toBe(false);
    }
    expect(sent(EXECUTE).at(-1)).toMatchObject({ toolCall: { name: 'edit_image' }, selectedImageId });
    for (const _ of ['A boat', 'edit it']) await service.endJob({ status: 'failed', lastError: 'No power' });
    await settle();
    expect(store().materialGroups).toMatchObject([{ iterations: [{}] }, { iterations: [{}] }]);
    expect(store()).toMatchObject({ selectedGroupIndex: 1, selectedIterationIndex: 0, selectedImageId });
    expect(lastText()).toBe('The step "edit image" did not work: No power.');
  });
});

it('shows a payment card when the credits run out, and reports the failure to the agent', async () => {
  service.setCredits({ credits: 10 });
  await sendMessage('A friendly rocket');
  expect(store().activeCard).toMatchObject({ type: 'payment', metadata: { availableCredits: 0.1 } });
  expect(store().aiToolExecutions.values().next().value).toMatchObject({ status: 'failed' });
  expect(lastText()).toBe('The step "generate image" did not work: Insufficient credits.');
});

it('estimates the price of an icon set, and then generates that set', async () => {
  stubLocalStorage();
  const userId = getSessionUserId() ?? '';
  const runner = new IconSetGenerationRunner(userId, { pollDelayMs: 10 });
  registerIconSetGenerationHandler(userId, createIconSetGenerationHandler(runner));
  await sendMessage('Make a set');
  await expect.poll(() => runner.getState(), LONG_TIMEOUT).toMatchObject({ running: false, plan: null });
  const reported = store().messages.flatMap(({ toolResults = [] }) => toolResults.map(({ result }) => result));
  expect(reported).toMatchObject([
    { success: true, result: { status: 'estimate', iconCount: 20 } },
    { success: true, result: { totalCredits: expect.any(Number) } },
  ]);
  expect(store()).toMatchObject({ workspace: 'iconset', isPreviewCollapsed: false });
});

it('settles the tool calls that a closed page has left open, and shows the first question again', async () => {
  const names = 'iconset_list ask_style ask_question trigger_export magic web_search generate_image'.split(' ');
  const toolCalls = names.map((name) => ({ id: name, name, arguments: { query: 'icons' } }));
  store().resetConversation();
  store().setCurrentConversationId('conv_pro_2');
  store().setMessages([
    { id: '1', role: 'assistant', content: '', toolCalls: [{ id: 'past', name: 'generate_image', arguments: {} }] },
    { id: '2', role: 'user', content: 'Again, please' },
    { id: '3', role: 'assistant', content: '', toolCalls },
  ]);
  const isSettled = () => engine.dispatcher.queue.every(({ pendingAsyncToolCallIds: ids }) => ids.size === 0);
  await expect.poll(() => store().pendingCardToolCall?.name, LONG_TIMEOUT).toBe('ask_style');
  await expect.poll(isSettled, LONG_TIMEOUT).toBe(true);
  const [past, batch] = engine.dispatcher.queue;
  expect(past?.toolResults).toMatchObject([{ result: { error: 'The user stopped this step.' } }]);
  const reported = batch?.toolResults.map(({ toolCallId, result }) => [
    toolCallId,
    (result as { error?: string }).error,
  ]);
  expect(Object.fromEntries(reported ?? [])).toEqual({
    ask_question: 'Only one interactive tool can be handled in a single response.',
    iconset_list: expect.stringContaining('This iconset action was interrupted.'),
    trigger_export: 'This tool could not be safely restored. Please ask again.',
    magic: 'Unsupported tool: magic',
    web_search: undefined,
    generate_image: 'The previous async task could not be restored. Please retry it.',
  });
  expect(countSent(CHAT)).toBe(0);
  const card = store().pendingCardToolCall;
  if (card) await engine.answerToolCard(card, 'flat');
  await settle();
  expect(sent(CHAT)).toMatchObject([
    { interactionSource: 'card_response', toolResults: { length: 7 } },
    { toolResults: [{ toolCallId: 'past' }] },
  ]);
});

it('carries nothing over from one conversation to the next', async () => {
  await engine.sendAgentMessage('#long');
  await expect.poll(() => store().streamingContent.length, LONG_TIMEOUT).toBeGreaterThan(50);
  await openConversation('conv_pro_2');
  expect(engine.dispatcher.queue).toEqual([]);
  await sendMessage('background');
  expect(store().currentConversationId).toBe('conv_pro_2');
  expect(store().messages.some(({ content }) => content.includes('How to choose'))).toBe(false);
});

it('renews an expired token once, and stores the daily limit when it is reached', async () => {
  service.expireAgentToken();
  await sendMessage('background');
  expect(countSent('/api/agent/auth-token')).toBe(2);
  service.setDailyLimit({ remaining: 0 });
  expect(await engine.sendAgentMessage('more')).toBe(false);
  expect(useAgentChatState.getState().dailyLimit).toMatchObject({ remaining: 0 });
  expect(store().messages.at(-1)?.content).not.toBe('more');
  expect(store().previewState.iconScale).toBe(DEFAULT_AGENT_PREVIEW_STATE.iconScale);
});

it('ends the daily limit after its reset, even if the first request for the usage fails', async () => {
  const countChecks = () => countSent('/api/agent/usage');
  await expect.poll(countChecks, LONG_TIMEOUT).toBe(1);
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const dailyLimit = { limit: 5, count: 5, remaining: 0, resetAt: 1, timeZone: 'UTC' };
  useAgentChatState.setState({ dailyLimit });
  service.answerNext({ path: '/api/agent/usage', status: 0 });
  vi.runOnlyPendingTimers();
  await expect.poll(countChecks, LONG_TIMEOUT).toBe(2);
  expect(useAgentChatState.getState()).toMatchObject({ dailyLimit });
  vi.runOnlyPendingTimers();
  await expect.poll(() => useAgentChatState.getState().dailyLimit, LONG_TIMEOUT).toBeNull();
});

it('refuses references to images that are not in the conversation', async () => {
  expect(await engine.sendAgentMessage('this', ['stranger'])).toBe(false);
  expect(lastText()).toBe('No such image');
  expect(countSent(CHAT)).toBe(0);
});
