// The agent's conversations and their materials.
import { OK, readFields, type SignedInCall } from '../server/call';
import { notFound, Refusal } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import type { Conversation } from '../state/conversations';
import { isIconSheet } from '../state/icon-sheets';
import { getImageUrl } from '../state/images';
import { describeConversation, describeGroups, describeMessage } from './agent-records';

export const agentRoutes: readonly Route[] = [
  signedIn('GET', '/api/agent/auth-token', ({ state, account }) => ({ token: state.agentTokens.create(account) })),
  signedIn('GET', '/api/agent/usage', ({ account }) => ({ dailyInteractions: account.dailyInteractions.usage })),
  signedIn('GET', '/api/agent/conversations', ({ account, query }) => {
    const all = [...account.conversations.values()].sort((a, b) => b.updatedAt - a.updatedAt);
    const { entries, hasMore } = cutPage(query, all, 50);
    return { conversations: entries.map(describeConversation), pagination: { hasMore } };
  }),
  signedIn('GET', '/api/agent/conversations/:id', (call) => ({
    conversation: describeConversation(requireConversation(call, call.params.id)),
  })),
  signedIn('DELETE', '/api/agent/conversations/:id', (call) => {
    call.account.conversations.delete(requireConversation(call, call.params.id).id);
    return OK;
  }),
  signedIn('GET', '/api/agent/conversations/:id/messages', (call) => {
    const conversation = requireConversation(call, call.params.id);
    const { entries, hasMore } = cutPage(call.query, conversation.messages, 100);
    const messages = entries.map((message) => describeMessage(call.account, conversation, message));
    return { messages, pagination: { hasMore } };
  }),
  signedIn('GET', '/api/agent/materials', (call) => {
    const conversation = requireConversation(call, call.query.optionalText('conversationId'));
    return { materialGroups: describeGroups(call.account, conversation) };
  }),
  signedIn('POST', '/api/agent/export', exportImage),
];

export function requireConversation({ account }: SignedInCall, id: string | undefined): Conversation {
  const conversation = account.conversations.get(id ?? '');
  if (!conversation) throw notFound('This conversation no longer exists.');
  return conversation;
}

/** Must be called before any change because the host repeats a refused request with a new token. */
export function checkAgentToken({ state, account, headers }: SignedInCall): void {
  if (state.agentTokens.isValid(account, String(headers['x-agent-auth']))) return;
  throw new Refusal(403, 'The agent session has expired.', { code: 'expired_agent_auth' });
}

function cutPage<Entry>(query: SignedInCall['query'], all: readonly Entry[], defaultLimit: number) {
  const limit = query.clamped('limit', defaultLimit, 1, 100);
  const offset = query.clamped('offset', 0, 0);
  return { entries: all.slice(offset, offset + limit), hasMore: offset + limit < all.length };
}

function exportImage(call: SignedInCall) {
  const fields = readFields(call);
  requireConversation(call, fields.text('conversationId'));
  const image = call.account.images.get(fields.text('materialId'));
  if (!image) throw notFound('There is no such image.');
  const workspace = image.kind === 'ai' && isIconSheet(image) ? 'iconset' : 'app-icon';
  return {
    success: true,
    exportedMaterial: { id: image.id },
    editorState: { workspace, sourceImageId: image.id, sourceImageUrl: getImageUrl(image) },
  };
}
