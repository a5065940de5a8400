// Reads one turn of the agent: text and tool calls arrive in chunks, and become a message when the turn is over.
import type { AgentToolCall, StreamingToolCall } from '@/lib/agent/records';
import { isRecord, nonEmptyText, textOrUndefined } from '@/lib/utils/records';
import { useAgentStore } from '@/stores/agent';
import { normalizeToolCall } from '../tools/normalize-tool-call';
import { useAgentChatState } from './chat-state';
import { GENERAL_ERROR } from './error-text';
import { INTERRUPTED, readAgentEventStream } from './event-stream';
import { applyToolCallDelta } from './tool-call-delta';

export interface TurnListener {
  /** Called when the service has created a conversation for the message. */
  readonly onConversation: (id: string) => void;
  readonly onError: (text: string, code?: string) => void;
  readonly getLanguage: () => string;
}

const LOOP_CODE = 'model_loop_detected';
const LOOP_TEXT =
  'The reply was interrupted because the model got stuck. Please try again, or break the request into a smaller step if it happens again.';
const LOOP_TEXT_ZH = '这次回复异常中断了，请重试刚才的问题；如果再次出现，建议把需求拆小一点或换一种说法。';

/** Resolves to the agent's tool calls, or to null after a failure, which has then been reported to the listener. */
export async function readTurn(
  response: Response,
  signal: AbortSignal,
  listener: TurnListener,
): Promise<readonly AgentToolCall[] | null> {
  const turn = new TurnReader(listener);
  let isDone = false;
  try {
    for await (const data of readAgentEventStream(response, signal)) {
      signal.throwIfAborted(); // the previous event may have aborted the turn
      isDone = data === '[DONE]';
      if (isDone) break; // leaving the loop frees the stream before any tool runs
      turn.readEvent(data);
    }
    turn.flush();
  } finally {
    turn.cancelFlush();
  }
  if (!isDone && !turn.hasFailed) throw new Error(INTERRUPTED);
  clearStreamingCalls();
  if (turn.hasFailed) {
    clearStream();
    return null;
  }
  useAgentStore.getState().finalizeStreamingMessage();
  return turn.calls;
}

export function clearStream(): void {
  const { clearStreamingContent, clearStreamingToolCalls } = useAgentStore.getState();
  clearStreamingContent();
  clearStreamingToolCalls();
  clearStreamingCalls();
}

export function clearStreamingCalls(): void {
  if (useAgentChatState.getState().streamingToolCalls.size > 0) {
    useAgentChatState.setState({ streamingToolCalls: new Map() });
  }
}

type Fields = Readonly<Record<string, unknown>>;

/** Events are shown in batches because hundreds may arrive at once and the page renders again for each change. */
const FLUSH_DELAY_MS = 30;

class TurnReader {
  calls: readonly AgentToolCall[] = [];
  hasFailed = false;
  readonly #listener: TurnListener;
  /** Text that isn't shown yet. */
  #text = '';
  readonly #streamingCalls = new Map<number, StreamingToolCall>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(listener: TurnListener) {
    this.#listener = listener;
  }

  /** Ignores malformed events and those of an unknown type. */
  readEvent(data: string): void {
    try {
      const event: unknown = JSON.parse(data);
      if (isRecord(event)) this.#handleEvent(event);
    } catch {
      // the next event may be valid
    }
  }

  readonly flush = (): void => {
    this.cancelFlush();
    if (this.#text) useAgentStore.getState().appendStreamingContent(this.#text);
    this.#text = '';
    useAgentChatState.setState({ streamingToolCalls: new Map(this.#streamingCalls) });
  };

  /** Cancels the next scheduled update. */
  cancelFlush(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #scheduleFlush(): void {
    this.#timer ??= setTimeout(this.flush, FLUSH_DELAY_MS);
  }

  #handleEvent(event: Fields): void {
    switch (event.type) {
      case 'conversation':
        if (typeof event.conversationId === 'string' && event.conversationId) {
          this.#listener.onConversation(event.conversationId);
        }
        break;
      case 'content':
        if (typeof event.content === 'string') this.#text += event.content;
        this.#scheduleFlush();
        break;
      case 'tool_call_start':
        this.#startCall(event);
        break;
      case 'tool_call_delta':
        this.#updateCall(event);
        break;
      case 'tool_call':
        this.#collectCall(event.toolCall);
        break;
      case 'error':
        this.#fail(event.error, event.code);
        break;
      case 'blocked':
        this.#fail(nonEmptyText(event.reason) ?? 'Response blocked');
        break;
      case 'usage':
        console.log('[Agent] Token usage:', event.usage);
        break;
    }
  }

  #startCall({ index, id, name }: Fields): void {
    if (typeof index !== 'number' || typeof id !== 'string' || typeof name !== 'string') return;
    this.#streamingCalls.set(index, { id, name, partialArguments: {} });
    this.#scheduleFlush();
  }

  #updateCall({ index, path, value }: Fields): void {
    const call = typeof index === 'number' && this.#streamingCalls.get(index);
    if (typeof index !== 'number' || !call) return;
    const partialArguments = applyToolCallDelta(call.partialArguments, path, value);
    this.#streamingCalls.set(index, { ...call, partialArguments });
    this.#scheduleFlush();
  }

  #collectCall(rawCall: unknown): void {
    const id = isRecord(rawCall) ? rawCall.id : undefined;
    const streaming = [...this.#streamingCalls].find(([, known]) => known.id === id);
    if (streaming) this.#streamingCalls.delete(streaming[0]);
    this.#scheduleFlush();
    const call = normalizeToolCall(rawCall);
    if (this.calls.some((known) => known.id === call.id)) return;
    this.calls = [...this.calls, call];
    useAgentStore.getState().addStreamingToolCall(call);
  }

  /** Reports only the first failure because later ones are its consequences. */
  #fail(error: unknown, code?: unknown): void {
    this.calls = [];
    this.#text = '';
    this.#streamingCalls.clear();
    if (this.hasFailed) return;
    this.hasFailed = true;
    if (code === LOOP_CODE) {
      this.#listener.onError(this.#listener.getLanguage().startsWith('zh') ? LOOP_TEXT_ZH : LOOP_TEXT, LOOP_CODE);
    } else {
      this.#listener.onError(typeof error === 'string' ? error : GENERAL_ERROR, textOrUndefined(code));
    }
  }
}
