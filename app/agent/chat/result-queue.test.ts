import { describe, expect, it, vi } from 'vitest';
import type { AgentMessage, AiToolExecution } from '@/lib/agent/records';
import { toCardAnswer } from '../cards/tool-card';
import {
  type AsyncToolTracker,
  buildAsyncToolResult,
  countCompletion,
  type EndedPrediction,
} from './async-tool-result';
import { toErrorText } from './error-text';
import { readAgentEventStream } from './event-stream';
import { answerCard, createBatch, findReadyBatch, keepCalls, resolveAsyncCall } from './result-queue';
import { applyToolCallDelta } from './tool-call-delta';
import { collectUnresolvedToolCalls } from './unresolved-calls';

describe('a batch of results', () => {
  const result = (toolCallId: string) => ({ toolCallId, result: { success: true } });

  it('is ready once the user has chosen and all jobs have ended, and only for its conversation', () => {
    const batch = createBatch('c', { pendingCardToolCallId: 'card', pendingAsyncToolCallIds: new Set(['job']) });
    const answered = answerCard([batch], 'c', result('card')).queue;
    expect(findReadyBatch(answered, 'c')).toBeUndefined();
    expect(resolveAsyncCall(answered, 'other', result('job'))).toBeNull();
    const done = resolveAsyncCall(answered, 'c', result('job')) ?? [];
    expect(findReadyBatch(done, 'other')).toBeUndefined();
    expect(findReadyBatch(done, 'c')).toMatchObject({
      interactionSource: 'card_response',
      toolResults: [{ toolCallId: 'card' }, { toolCallId: 'job' }],
    });
  });

  it('keeps only the given calls after a stop', () => {
    const paid = createBatch('c', { toolResults: [result('a'), result('b')], pendingAsyncToolCallIds: new Set(['d']) });
    const rest = keepCalls([paid, createBatch('c', { toolResults: [result('a')] })], new Set(['b', 'd']));
    expect(rest).toMatchObject([{ toolResults: [{ toolCallId: 'b' }], pendingAsyncToolCallIds: new Set(['d']) }]);
  });
});

describe('the result of an AI tool', () => {
  const end = (predictionId: string, status: EndedPrediction['status'], lastError?: string): EndedPrediction => ({
    predictionId,
    status,
    lastError,
    ...(status === 'completed' && { imageId: `image-${predictionId}`, imageUrl: `/${predictionId}` }),
  });
  const build = (toolName: string, ...ends: readonly EndedPrediction[]) => {
    const tracker: AsyncToolTracker = {
      toolCallId: 'call',
      toolName,
      conversationId: 'c',
      initialToolResult: { success: true, result: { jobId: 'job' } },
      predictionIds: ends.map(({ predictionId }) => predictionId),
      terminalPredictions: new Map(ends.toReversed().map((prediction) => [prediction.predictionId, prediction])),
    };
    return buildAsyncToolResult(tracker);
  };

  it('lists both the finished images and the failures', () => {
    const outcome = build('generate_image', end('a', 'completed'), end('b', 'censored'), end('c', 'completed'));
    expect(outcome).toMatchObject({
      success: true,
      result: {
        jobId: 'job',
        status: 'partial',
        images: [
          { predictionId: 'a', gridPosition: 0 },
          { predictionId: 'c', gridPosition: 1 },
        ],
        imageIds: ['image-a', 'image-c'],
        failedPredictions: [{ predictionId: 'b', status: 'censored' }],
      },
    });
  });

  it.each([
    ['censored', 'Prediction censored', [end('a', 'censored'), end('b', 'censored')]],
    ['failed', 'No power', [end('a', 'failed', 'No power'), end('b', 'censored')]],
  ])('is a failure when no image was made: %s', (status, error, ends) => {
    expect(build('edit_image', ...ends)).toMatchObject({ success: false, error, result: { status } });
  });

  it('names the set of layers after a segmentation', () => {
    expect(build('segment_image', end('a', 'completed')).result).toMatchObject({
      setId: 'image-a',
      imageId: 'image-a',
    });
  });

  it('stays failed when later images arrive', () => {
    const execution: AiToolExecution = { toolCallId: '', toolName: '', status: 'failed', startedAt: 0, imageCount: 2 };
    expect(countCompletion(countCompletion(execution), 5)).toMatchObject({
      status: 'failed',
      completedCount: 2,
      completedAt: 5,
    });
  });
});

it.each([
  [{}, ['items', 0, 'label'], 'A', { items: [{ label: 'A' }] }],
  [{ items: [1] }, ['items', '2'], 3, { items: [1, undefined, 3] }],
  [{ items: ['a'] }, ['items', 0], 'ab', { items: ['ab'] }],
  [{ text: 'a' }, ['text', 'b'], 1, { text: 'a' }],
  [{}, ['items', 4_000_000_000, 'label'], 'A', { items: [] }],
  [{}, ['a', '__proto__', 'b'], 1, {}],
  [{}, [], 1, {}],
])('applies a delta to partial arguments: %j %j', (args, path, value, expected) => {
  expect(applyToolCallDelta(args, path, value)).toEqual(expected);
});

it('finds the unresolved calls of each message, without free ones that the user has stopped', () => {
  const call = (id: string, name = 'web_search') => ({ id, name, arguments: {} });
  const createResult = (toolCallId: string) => ({ toolCallId, result: 1 });
  const paid = call('paid', 'generate_image');
  const styled = call('styled', 'add_background_layer');
  const messages: readonly AgentMessage[] = [
    { id: '-2', role: 'assistant', content: '', toolCalls: [call('stopped'), call('drawn', 'generate_image')] },
    { id: '-1', role: 'assistant', content: '', toolCalls: [call('also stopped'), styled, paid] },
    { id: '0', role: 'user', content: 'Something else' },
    { id: '1', role: 'assistant', content: '', toolCalls: [call('a'), call('b')] },
    { id: '2', role: 'tool', content: '', toolResults: ['x', 'drawn', 'b', 'b'].map(createResult) },
    { id: '3', role: 'assistant', content: '', toolCalls: [call('c')] },
    { id: '4', role: 'tool', content: '', toolResults: [createResult('c')] },
  ];
  expect(collectUnresolvedToolCalls(messages)).toEqual([
    {
      toolCalls: [call('also stopped'), styled, paid],
      resolvedToolResults: [],
      unresolvedToolCalls: [styled, paid],
      isOver: true,
    },
    {
      toolCalls: [call('a'), call('b')],
      resolvedToolResults: [createResult('b')],
      unresolvedToolCalls: [call('a')],
      isOver: false,
    },
  ]);
});

it('reads events across chunk boundaries, and cancels the stream when reading stops early', async () => {
  const cancel = vi.fn();
  const bytes = new TextEncoder().encode(': hi\r\ndata: ä\ndata:b\n\ndata:  c\n\nid: 4\n\ndata: end');
  const chunks = Array.from(bytes, (byte) => Uint8Array.of(byte));
  const stream = () =>
    new ReadableStream<Uint8Array>({
      pull(controller) {
        const chunk = chunks.shift();
        if (chunk) controller.enqueue(chunk);
        else controller.close();
      },
      cancel,
    });
  const { signal } = new AbortController();
  const rest = [...chunks];
  const events = [];
  for await (const event of readAgentEventStream(new Response(stream()), signal)) events.push(event);
  expect(events).toEqual(['ä\nb', ' c', 'end']);
  chunks.push(...rest);
  for await (const _ of readAgentEventStream(new Response(stream()), signal)) break;
  expect(cancel).toHaveBeenCalledOnce();
});

it('reports a lost connection as an interrupted response', async () => {
  const stream = new ReadableStream({ pull: () => Promise.reject(new TypeError('terminated')) });
  const events = readAgentEventStream(new Response(stream), new AbortController().signal);
  await expect(events.next()).rejects.toThrow('The response was interrupted. Please try again.');
});

it.each([
  ['  ', 'An error occurred'],
  ['OpenRouter API error: 502 - {"error":{"message":"Busy"}}', 'Busy'],
  ['{"error":" "}', '{"error":" "}'],
  [' Plain ', 'Plain'],
])('extracts the message from an error: %s', (text, shown) => {
  expect(toErrorText(text)).toBe(shown);
});

it("adds the option's label and metadata to a choice", () => {
  const options = [{ id: 'a', label: 'Ocean {#0EA5E9}', description: '{#111111}', metadata: { mood: 'calm' } }];
  const call = { id: '1', name: 'ask_question', arguments: { options } };
  expect(toCardAnswer(call, 'a')).toEqual({
    type: 'single',
    selected: 'a',
    label: 'Ocean',
    metadata: { mood: 'calm' },
  });
  expect(toCardAnswer(call, 'b')).toEqual({ type: 'single', selected: 'b', label: 'b' });
});
