import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { hasMorePages, parseMaterialGroups, parseMessages } from '@/lib/agent/parse-records';
import type { AgentMaterialGroup, AgentMessage } from '@/lib/agent/records';
import { normalizeToolCall } from '../tools/normalize-tool-call';

export interface LoadedConversation {
  readonly messages: readonly AgentMessage[];
  readonly materialGroups: readonly AgentMaterialGroup[];
}

const PAGE_SIZE = 100;

async function requestJson(url: string, userId: string, signal: AbortSignal): Promise<unknown> {
  const response = await universalFetch(url, { cache: 'no-store', expectedNamespace: toUserNamespace(userId), signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.json();
}

export async function fetchConversation(id: string, userId: string, signal: AbortSignal): Promise<LoadedConversation> {
  const path = `/api/agent/conversations/${encodeURIComponent(id)}/messages`;
  const messages: AgentMessage[] = [];
  for (;;) {
    const query = `limit=${PAGE_SIZE}&offset=${messages.length}&anchor=oldest&order=asc`;
    const body = await requestJson(`${path}?${query}`, userId, signal);
    const page = parseMessages(body, normalizeToolCall);
    messages.push(...page);
    signal.throwIfAborted();
    if (!hasMorePages(body) || page.length === 0) break;
  }
  const materials = await requestJson(`/api/agent/materials?conversationId=${encodeURIComponent(id)}`, userId, signal);
  return { messages, materialGroups: parseMaterialGroups(materials) };
}

export async function deleteConversation(id: string, userId: string): Promise<void> {
  const response = await universalFetch(`/api/agent/conversations/${encodeURIComponent(id)}`, {
    method: 'DELETE',
    expectedNamespace: toUserNamespace(userId),
  });
  const isDeleted = response.ok || response.status === 404; // it may have been deleted elsewhere
  if (!isDeleted) throw new Error(`HTTP ${response.status}`);
}
