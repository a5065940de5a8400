import { beforeEach, describe, expect, test } from 'vitest';
import type { ToolCall } from './state/conversations';
import { LONG_TIMEOUT, openSignedInService } from './testing/test-service';

const context = await openSignedInService();
let token = '';

beforeEach(async () => {
  token = String((await context.client.get('/api/agent/auth-token')).body.token);
});

type Event = { readonly type: string } & Readonly<Record<string, unknown>>;

interface ChatTurn {
  readonly events: readonly Event[];
  readonly text: string;
  readonly calls: readonly ToolCall[];
  readonly isDone: boolean;
  readonly conversationId: unknown;
}

const post = (path: string, body: object) => context.client.fetch('POST', path, body, { 'x-agent-auth': token });

async function chat(body: object): Promise<ChatTurn> {
  const request = {
    conversationId: null,
    workspace: 'app-icon',
    language: 'en',
    interactionSource: 'message',
    ...body,
  };
  const response = await post('/api/agent/chat', request);
  expect(response.headers.get('content-type')).toBe('text/event-stream; charset=utf-8');
  const lines = (await response.text()).split('\n\n').filter((line) => line.startsWith('data: '));
  const isDone = lines.at(-1) === 'data: [DONE]';
  const events = (isDone ? lines.slice(0, -1) : lines).map((line): Event => JSON.parse(line.slice(6)));
  return {
    events,
    isDone,
    text: events.map(({ type, content }) => (type === 'content' ? content : '')).join(''),
    calls: events.flatMap(({ type, toolCall }) => (type === 'tool_call' ? (toolCall as ToolCall) : [])),
    conversationId: events[0]?.conversationId,
  };
}

const sendResults = (conversationId: unknown, calls: readonly ToolCall[], result: object) =>
  chat({
    conversationId,
    toolResults: calls.map(({ id }) => ({ toolCallId: id, result })),
    interactionSource: 'automatic',
  });

async function execute(conversationId: unknown, toolCall: ToolCall) {
  const selection = { selectedGroupIndex: 0, selectedIterationIndex: 0, selectedImageId: null };
  return (await post('/api/agent/tools/execute', { toolCall, conversationId, ...selection })).json();
}

test('the response to a new conversation starts with its id and ends with a tool call for two images', async () => {
  const { events, text, calls, conversationId, isDone } = await chat({ message: 'A friendly rocket' });
  expect(isDone).toBe(true);
  expect(text).toBe('I will draw two versions of that.');
  expect(calls).toEqual([
    { id: expect.any(String), name: 'generate_image', arguments: { customPrompt: 'A friendly rocket', count: 2 } },
  ]);
  const own = events.filter(({ index }) => index === 0);
  expect(own[0]).toMatchObject({ type: 'tool_call_start', id: calls[0]?.id });
  const prompts = own.filter(({ path }) => String(path) === 'customPrompt').map(({ value }) => value);
  expect(prompts).toEqual(['A friendly r', 'A friendly rocket']);
  const { body } = await context.client.get('/api/agent/conversations');
  expect(body.conversations).toMatchObject([{ id: conversationId, title: 'A friendly rocket' }, {}, {}]);
});

test('images of a conversation are drawn, listed and edited, and a repeated tool call draws nothing new', async () => {
  const { conversationId, calls } = await chat({ message: 'A friendly rocket' });
  const [call] = calls;
  if (!call) throw new Error('Nothing was called.');
  context.service.holdJobs({ hold: true });
  const drawn = await execute(conversationId, call);
  expect(await execute(conversationId, call)).toEqual(drawn);
  const read = async () =>
    (await context.client.get(`/api/agent/materials?conversationId=${conversationId}`)).body.materialGroups;
  expect(await read()).toMatchObject([{ id: drawn.result.materialGroupId, iterations: [{ images: [] }] }]);
  const listed = await context.client.get(`/api/ai/predictions?conversationId=${conversationId}`);
  expect(listed.body.predictions).toMatchObject([
    { predictionMetadata: { toolCallId: call.id, iterationIndex: 0, gridPosition: 0 } },
    { predictionMetadata: { gridPosition: 1 } },
  ]);
  context.service.holdJobs({ hold: false });
  await expect
    .poll(read, LONG_TIMEOUT)
    .toMatchObject([{ iterations: [{ images: [{ gridPosition: 0 }, { gridPosition: 1 }] }] }]);

  const { calls: edits } = await chat({ conversationId, message: 'Edit it: in blue' });
  expect(edits).toMatchObject([{ name: 'edit_image', arguments: { imageRef: 'current' } }]);
  const [edit] = edits;
  if (!edit) throw new Error('Nothing was called.');
  expect(await execute(conversationId, edit)).toMatchObject({
    success: true,
    result: { groupIndex: 0, iterationIndex: 1 },
  });

  context.service.setCredits({ credits: 10 });
  expect(await execute(conversationId, { ...edit, id: 'again' })).toMatchObject({
    success: false,
    error: 'Insufficient credits',
    showCard: true,
    cardType: 'payment',
    cardData: { metadata: { availableCredits: 0.1 } },
  });
});

describe('tool results', () => {
  test('get a sentence as the response, and are ignored when repeated', async () => {
    const { conversationId, calls } = await chat({ message: 'Another background please' });
    expect(calls).toMatchObject([{ name: 'modify_background' }]);
    expect((await sendResults(conversationId, calls, { success: true })).text).toContain('modify background');
    expect((await sendResults(conversationId, calls, { success: true })).text).toBe('');
  });

  test('trigger the next call of a chain, six in all', async () => {
    let turn = await chat({ message: '#chain' });
    const { conversationId } = turn;
    let count = 0;
    for (; turn.calls.length > 0; count++) turn = await sendResults(conversationId, turn.calls, { success: true });
    expect(count).toBe(6);
  });

  test('of an estimate trigger an order limited to that price', async () => {
    const { conversationId, calls } = await chat({ message: 'Make a set', workspace: 'iconset' });
    expect(calls).toMatchObject([{ name: 'iconset_generate', arguments: { action: 'estimate' } }]);
    const next = await sendResults(conversationId, calls, { success: true, result: { totalCredits: 120 } });
    expect(next.calls).toMatchObject([{ arguments: { action: 'generate', maxCredits: 120 } }]);
  });
});

test('a turn that the client aborts keeps its text but not its tool calls', async () => {
  const controller = new AbortController();
  const response = await fetch(`${context.service.origin}/api/agent/chat`, {
    method: 'POST',
    headers: { Cookie: context.client.cookie, 'x-agent-auth': token, 'Content-Type': 'application/json' },
    body: JSON.stringify({
      conversationId: 'conv_pro_1',
      message: '#long',
      workspace: 'app-icon',
      language: 'en',
      interactionSource: 'message',
    }),
    signal: controller.signal,
  });
  await response.body?.getReader().read();
  controller.abort();
  const readLast = async () => {
    const { body } = await context.client.get('/api/agent/conversations/conv_pro_1/messages?limit=100&offset=100');
    return (body.messages as { role: string; content: string }[]).at(-1);
  };
  await expect.poll(async () => (await readLast())?.content, LONG_TIMEOUT).toMatch(/^## How/);
  expect((await readLast())?.content.length).toBeLessThan(5000);
});

test.for<[string, object | null, boolean]>([
  ['#error', { type: 'error' }, true],
  ['#loop', { type: 'error', code: 'model_loop_detected' }, true],
  ['#blocked', { type: 'blocked' }, true],
  ['#cut', null, false],
])('the message %s makes the turn end with the matching failure', async ([message, event, isDone]) => {
  const turn = await chat({ message });
  expect(turn.isDone).toBe(isDone);
  if (event) expect(turn.events.at(-1)).toMatchObject(event);
});

test('refuses an expired token, and requests beyond the daily limit', async () => {
  const message = { message: 'Hello', workspace: 'app-icon', language: 'en', interactionSource: 'message' };
  context.service.setDailyLimit({ remaining: 0 });
  const limited = await post('/api/agent/chat', message);
  expect([limited.status, await limited.json()]).toMatchObject([
    429,
    { code: 'daily_interaction_limit_reached', limit: 100, remaining: 0, timeZone: 'UTC' },
  ]);
  context.service.expireAgentToken();
  const expired = await post('/api/agent/chat', message);
  expect([expired.status, await expired.json()]).toMatchObject([403, { code: 'expired_agent_auth' }]);
  const { body } = await context.client.get('/api/agent/conversations');
  expect(body.conversations).toHaveLength(2);
});
