import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { hasMorePages, parseConversations } from '@/lib/agent/parse-records';
import type { AgentConversation } from '@/lib/agent/records';
import { useAgentStore } from '@/stores/agent';

const PAGE_SIZE = 50;

async function fetchConversations(userId: string, signal: AbortSignal): Promise<readonly AgentConversation[]> {
  const conversations: AgentConversation[] = [];
  for (;;) {
    const response = await universalFetch(
      `/api/agent/conversations?limit=${PAGE_SIZE}&offset=${conversations.length}`,
      {
        cache: 'no-store',
        expectedNamespace: toUserNamespace(userId),
        signal,
      },
    );
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const body: unknown = await response.json();
    const page = parseConversations(body);
    conversations.push(...page);
    if (!hasMorePages(body) || page.length === 0) return conversations;
  }
}

/** Loads the list into the store, but keeps conversations that this page has changed. Resolves to false on failure. */
export async function loadConversationList(userId: string, signal: AbortSignal): Promise<boolean> {
  const { setConversations, setConversationsLoading } = useAgentStore.getState();
  setConversationsLoading(true);
  try {
    const loaded = await fetchConversations(userId, signal);
    if (signal.aborted) return true;
    const byId = new Map(
      [...loaded, ...useAgentStore.getState().conversations].map((conversation) => [conversation.id, conversation]),
    );
    setConversations([...byId.values()].sort((a, b) => Date.parse(b.updatedAt) - Date.parse(a.updatedAt)));
    return true;
  } catch (error) {
    if (signal.aborted) return true;
    console.error('[Agent] Failed to load conversations:', error);
    return false;
  } finally {
    if (!signal.aborted) setConversationsLoading(false);
  }
}
