// Streams the agent's turn as a model would: text in pieces, and the arguments of tool calls as they grow.
import { isRecord } from '@/lib/utils/records';
import type { ToolCall } from '../state/conversations';
import type { EventStream } from './event-stream';
import type { Turn } from './turn';

/** Resolves to the text that was sent, which is incomplete when the client disconnected. */
export async function streamText(stream: EventStream, { text = '', pieceMs = 0 }: Turn): Promise<string> {
  let sentText = '';
  for (const piece of text.match(/[\s\S]{1,16}/g) ?? []) {
    if (!stream.isOpen) break;
    stream.send({ type: 'content', content: piece });
    sentText += piece;
    await stream.pause(pieceMs);
  }
  return sentText;
}

export async function streamCalls(stream: EventStream, calls: readonly ToolCall[]): Promise<void> {
  for (const [index, { id, name, arguments: args }] of calls.entries()) {
    stream.send({ type: 'tool_call_start', index, id, name });
    for (const { path, value } of grow([], args)) {
      stream.send({ type: 'tool_call_delta', index, path, value });
      await stream.pause(0);
    }
    stream.send({ type: 'tool_call', toolCall: { id, name, arguments: args } });
  }
}

export function endTurn(stream: EventStream, { end, text = '' }: Turn): void {
  if (end !== 'cut') {
    stream.send({ type: 'usage', usage: { inputTokens: 400, outputTokens: Math.ceil(text.length / 4) } });
    if (end) stream.send(FAILURES[end]);
    stream.send('[DONE]');
  }
  stream.end();
}

const FAILURES = {
  error: { type: 'error', error: 'The model could not be reached. Please try again.' },
  loop: { type: 'error', error: 'The model repeated itself.', code: 'model_loop_detected' },
  blocked: { type: 'blocked', reason: 'This request is against the content policy.' },
} as const;

interface Delta {
  readonly path: readonly (string | number)[];
  readonly value: unknown;
}

const PIECE = 12;

/** Yields partial values as a model would write them: strings grow piece by piece, lists and records item by item. */
function* grow(path: Delta['path'], value: unknown): Generator<Delta> {
  if (Array.isArray(value) && value.length > 0) {
    for (const [index, item] of value.entries()) yield* grow([...path, index], item);
  } else if (isRecord(value)) {
    for (const [key, item] of Object.entries(value)) yield* grow([...path, key], item);
  } else if (typeof value === 'string' && value.length > PIECE) {
    for (let end = PIECE; end < value.length; end += PIECE) yield { path, value: value.slice(0, end) };
    yield { path, value };
  } else {
    yield { path, value };
  }
}
