// The agent's chat. A request holds a message or the results of tool calls, and the response streams the agent's turn.
import { createUniqueId } from '@/lib/utils/random-token';
import { EventStream } from '../agent/event-stream';
import { planAfterResults, planTurn } from '../agent/plan-turn';
import { endTurn, streamCalls, streamText } from '../agent/run-turn';
import type { PlannedCall, Turn } from '../agent/turn';
import { Reply, readFields, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest, Refusal } from '../server/refusal';
import { paid, type Route } from '../server/routes';
import { Conversation, type ToolCall, type ToolResult } from '../state/conversations';
import { checkAgentToken, requireConversation } from './agent';

export const agentChatRoutes: readonly Route[] = [paid('/api/agent/chat', chat)];

const TITLE_LENGTH = 60;
const REFERENCE_LIMIT = 4;
/** The planned follow-up of each tool call. */
const followUps = new WeakMap<ToolCall, PlannedCall>();

function chat(call: SignedInCall): Reply {
  checkAgentToken(call);
  const fields = readFields(call);
  const workspace = fields.oneOf('workspace', ['app-icon', 'iconset']);
  const source = fields.oneOf('interactionSource', ['message', 'automatic', 'card_response']);
  const results = fields.has('toolResults') ? readResults(fields) : null;
  const message = results ? '' : fields.text('message').trim();
  const referenceImageIds = fields.texts('referenceImageIds');
  if (referenceImageIds.length > REFERENCE_LIMIT) throw badRequest('A message can refer to at most four images.');
  const isNew = !results && !fields.has('conversationId');
  const known = isNew ? null : requireConversation(call, fields.optionalText('conversationId'));
  if (source !== 'automatic') countInteraction(call);

  const conversation = known ?? new Conversation(message.slice(0, TITLE_LENGTH));
  call.account.conversations.set(conversation.id, conversation);
  let turn: Turn;
  if (results) {
    turn = addResults(conversation, results);
  } else {
    conversation.addMessage({
      role: 'user',
      content: message,
      ...(referenceImageIds.length > 0 && { referenceImageIds }),
    });
    const hasImages = conversation.placedImages(call.account.images).length > 0;
    const imageRef = referenceImageIds[0] ?? (hasImages ? 'current' : null);
    turn = planTurn({ message, workspace, imageRef });
  }
  const stream = new EventStream();
  if (isNew) stream.send({ type: 'conversation', conversationId: conversation.id });
  void streamTurn(stream, conversation, turn);
  return new Reply(stream.body, { 'Content-Type': 'text/event-stream; charset=utf-8', 'X-Accel-Buffering': 'no' });
}

function countInteraction({ account: { dailyInteractions } }: SignedInCall): void {
  const { usage } = dailyInteractions;
  if (usage.remaining <= 0) {
    const message = 'You have reached the limit of interactions for today.';
    throw new Refusal(429, message, { code: 'daily_interaction_limit_reached', ...usage, remaining: 0 });
  }
  dailyInteractions.add();
}

function readResults(fields: Fields): ToolResult[] {
  return fields.records('toolResults').map((result) => ({
    toolCallId: result.text('toolCallId'),
    result: result.raw('result') ?? null,
  }));
}

/** Ignores results of calls that already have one. */
function addResults(conversation: Conversation, results: readonly ToolResult[]): Turn {
  const open = new Map(conversation.openCalls().map((call) => [call.id, call]));
  const accepted = results.flatMap((result) => {
    const call = open.get(result.toolCallId);
    open.delete(result.toolCallId);
    return call ? { call, result } : [];
  });
  if (accepted.length === 0) return {};
  conversation.addMessage({ role: 'tool', content: '', toolResults: accepted.map(({ result }) => result) });
  return planAfterResults(
    accepted.map(({ call, result }) => ({
      name: call.name,
      result: result.result,
      next: followUps.get(call)?.next,
    })),
  );
}

async function streamTurn(stream: EventStream, conversation: Conversation, turn: Turn): Promise<void> {
  const calls = (turn.calls ?? []).map((planned): ToolCall => {
    const call = { id: `call_${createUniqueId()}`, name: planned.name, arguments: planned.arguments };
    followUps.set(call, planned);
    return call;
  });
  const content = await streamText(stream, turn);
  await streamCalls(stream, calls);
  // Drops the calls of an aborted or failed turn, which would run when the conversation is opened again.
  const isWhole = stream.isOpen && turn.end === undefined;
  const toolCalls = isWhole && calls.length > 0 ? calls : undefined;
  // Stores the message before the stream ends, because the tool results may arrive immediately afterwards.
  if (content || toolCalls) conversation.addMessage({ role: 'assistant', content, ...(toolCalls && { toolCalls }) });
  endTurn(stream, turn);
}
