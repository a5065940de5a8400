/** The state of the agent's page. It is kept in memory only, for as long as the page's layout is mounted. */
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';
import type { AgentCard } from '@/lib/agent/cards';
import { type AgentPreviewState, DEFAULT_AGENT_PREVIEW_STATE } from '@/lib/agent/preview-state';
import type {
  AgentComposerRequest,
  AgentConversation,
  AgentMaterialGroup,
  AgentMaterialImage,
  AgentMaterialIteration,
  AgentMessage,
  AgentToolCall,
  AgentWorkspace,
  AiToolExecution,
} from '@/lib/agent/records';

interface AgentState {
  readonly currentConversationId: string | null;
  /** Increases when another conversation is opened, so that pending work can detect that it is stale. */
  readonly conversationEpoch: number;
  /** Newest first. */
  readonly conversations: readonly AgentConversation[];
  readonly conversationsLoading: boolean;
  readonly messages: readonly AgentMessage[];
  readonly messagesLoading: boolean;
  readonly isStreaming: boolean;
  /** The text and the tool calls of the turn that is being streamed. */
  readonly streamingContent: string;
  readonly streamingToolCalls: readonly AgentToolCall[];
  readonly pendingToolCalls: readonly AgentToolCall[];
  readonly executingToolIds: ReadonlySet<string>;
  /** The tool call whose card is waiting for the user's answer. */
  readonly pendingCardToolCall: AgentToolCall | null;
  /** A card from the agent's text, or one that offers a payment. */
  readonly activeCard: AgentCard | null;
  /** Keyed by the id of the tool call. */
  readonly aiToolExecutions: ReadonlyMap<string, AiToolExecution>;
  readonly materialGroups: readonly AgentMaterialGroup[];
  readonly workspace: AgentWorkspace;
  /** Indices into `materialGroups` and the group's iterations. */
  readonly selectedGroupIndex: number;
  readonly selectedIterationIndex: number;
  readonly selectedImageId: string | null;
  readonly materialsLoading: boolean;
  readonly previewState: AgentPreviewState;
  readonly composerRequest: AgentComposerRequest | null;
  readonly isSidebarOpen: boolean;
  readonly isPreviewCollapsed: boolean;
  /** An error of the whole conversation, for example when it couldn't be loaded. */
  readonly error: string | null;
}

type Setter<Field extends keyof AgentState> = (value: AgentState[Field]) => void;

interface AgentActions {
  /** Also expands the preview. */
  setWorkspace: Setter<'workspace'>;
  setCurrentConversationId: Setter<'currentConversationId'>;
  setConversations: Setter<'conversations'>;
  addConversation: (conversation: AgentConversation) => void;
  updateConversation: (id: string, changes: Partial<AgentConversation>) => void;
  removeConversation: (id: string) => void;
  setConversationsLoading: Setter<'conversationsLoading'>;

  setMessages: Setter<'messages'>;
  addMessage: (message: AgentMessage) => void;
  updateMessage: (id: string, changes: Partial<AgentMessage>) => void;
  clearMessages: () => void;
  setMessagesLoading: Setter<'messagesLoading'>;

  setIsStreaming: Setter<'isStreaming'>;
  appendStreamingContent: (text: string) => void;
  clearStreamingContent: () => void;
  addStreamingToolCall: (call: AgentToolCall) => void;
  clearStreamingToolCalls: () => void;
  /** Turns the streamed text and tool calls into a message. */
  finalizeStreamingMessage: () => void;

  addPendingToolCall: (call: AgentToolCall) => void;
  removePendingToolCall: (id: string) => void;
  clearPendingToolCalls: () => void;
  addToolResult: (callId: string, result: unknown) => void;
  setExecutingToolId: (id: string, isExecuting: boolean) => void;
  setPendingCardToolCall: Setter<'pendingCardToolCall'>;
  clearPendingCardToolCall: () => void;
  setActiveCard: Setter<'activeCard'>;
  dismissCard: () => void;

  setAIToolExecution: (id: string, execution: AiToolExecution) => void;
  updateAIToolExecution: (id: string, changes: Partial<AiToolExecution>) => void;
  clearAIToolExecution: (id: string) => void;
  clearAllAIToolExecutions: () => void;

  setMaterialGroups: Setter<'materialGroups'>;
  addMaterialGroup: (group: AgentMaterialGroup) => void;
  updateMaterialGroup: (id: string, changes: Partial<AgentMaterialGroup>) => void;
  addIterationToGroup: (id: string, iteration: AgentMaterialIteration) => void;
  setMaterialsLoading: Setter<'materialsLoading'>;
  setSelectedGroupIndex: Setter<'selectedGroupIndex'>;
  setSelectedIterationIndex: Setter<'selectedIterationIndex'>;
  setSelectedImageId: Setter<'selectedImageId'>;

  setPreviewState: Setter<'previewState'>;
  updatePreviewState: (changes: Partial<AgentPreviewState>) => void;
  resetPreviewState: () => void;

  requestImageReference: (imageId: string, prompt?: string) => void;
  clearComposerRequest: () => void;
  setIsSidebarOpen: Setter<'isSidebarOpen'>;
  setIsPreviewCollapsed: Setter<'isPreviewCollapsed'>;
  setError: Setter<'error'>;
  clearError: () => void;

  resetAgent: () => void;
  /** Starts a new conversation. The list of conversations, the workspace and the panels stay unchanged. */
  resetConversation: () => void;
}

const FIRST_SELECTION = { selectedGroupIndex: 0, selectedIterationIndex: 0, selectedImageId: null } as const;

const EMPTY_CONVERSATION = {
  ...FIRST_SELECTION,
  currentConversationId: null,
  composerRequest: null,
  messages: [],
  messagesLoading: false,
  materialsLoading: false,
  isStreaming: false,
  streamingContent: '',
  streamingToolCalls: [],
  pendingToolCalls: [],
  executingToolIds: new Set<string>(),
  pendingCardToolCall: null,
  activeCard: null,
  aiToolExecutions: new Map<string, AiToolExecution>(),
  materialGroups: [],
  previewState: DEFAULT_AGENT_PREVIEW_STATE,
  error: null,
} as const;

const INITIAL_STATE = {
  ...EMPTY_CONVERSATION,
  conversations: [],
  conversationsLoading: false,
  workspace: 'app-icon',
  isSidebarOpen: true,
  isPreviewCollapsed: true,
} as const satisfies Omit<AgentState, 'conversationEpoch'>;

export const useAgentStore = create<AgentState & AgentActions>()(
  subscribeWithSelector((set) => ({
    ...INITIAL_STATE,
    conversationEpoch: 0,

    setWorkspace: (workspace) => set({ workspace, isPreviewCollapsed: false }),
    setCurrentConversationId: (id) =>
      set(({ currentConversationId, conversationEpoch }) =>
        id === currentConversationId
          ? {}
          : { currentConversationId: id, composerRequest: null, conversationEpoch: conversationEpoch + 1 },
      ),
    setConversations: (conversations) => set({ conversations }),
    addConversation: (added) =>
      set(({ conversations }) => ({ conversations: [added, ...conversations.filter(({ id }) => id !== added.id)] })),
    updateConversation: (id, changes) =>
      set(({ conversations }) => {
        const existing = conversations.find((conversation) => conversation.id === id);
        if (!existing) return {};
        return {
          conversations: [
            { ...existing, ...changes },
            ...conversations.filter((conversation) => conversation !== existing),
          ],
        };
      }),
    removeConversation: (id) =>
      set(({ conversations, currentConversationId }) => ({
        conversations: conversations.filter((conversation) => conversation.id !== id),
        currentConversationId: currentConversationId === id ? null : currentConversationId,
      })),
    setConversationsLoading: (conversationsLoading) => set({ conversationsLoading }),

    setMessages: (messages) => set({ messages: messages.map(withUniqueCalls) }),
    addMessage: (message) => set(({ messages }) => ({ messages: [...messages, withUniqueCalls(message)] })),
    updateMessage: (id, changes) =>
      set(({ messages }) => ({
        messages: changeById(messages, id, (message) => withUniqueCalls({ ...message, ...changes })),
      })),
    clearMessages: () => set({ messages: [] }),
    setMessagesLoading: (messagesLoading) => set({ messagesLoading }),

    setIsStreaming: (isStreaming) => set({ isStreaming }),
    appendStreamingContent: (text) => set(({ streamingContent }) => ({ streamingContent: streamingContent + text })),
    clearStreamingContent: () => set({ streamingContent: '' }),
    addStreamingToolCall: (call) =>
      set(({ streamingToolCalls }) => ({ streamingToolCalls: keepUniqueCalls([...streamingToolCalls, call]) })),
    clearStreamingToolCalls: () => set({ streamingToolCalls: [] }),
    finalizeStreamingMessage: () =>
      set(({ messages, streamingContent, streamingToolCalls }) => {
        if (!streamingContent && streamingToolCalls.length === 0) return {};
        const message: AgentMessage = {
          id: crypto.randomUUID(),
          role: 'assistant',
          content: streamingContent,
          ...(streamingToolCalls.length > 0 && { toolCalls: streamingToolCalls }),
        };
        return { messages: [...messages, message], streamingContent: '', streamingToolCalls: [] };
      }),

    addPendingToolCall: (call) => set(({ pendingToolCalls }) => ({ pendingToolCalls: [...pendingToolCalls, call] })),
    removePendingToolCall: (id) =>
      set(({ pendingToolCalls }) => ({ pendingToolCalls: pendingToolCalls.filter((call) => call.id !== id) })),
    clearPendingToolCalls: () => set({ pendingToolCalls: [], executingToolIds: new Set() }),
    addToolResult: (toolCallId, result) =>
      set(({ messages, pendingToolCalls }) => {
        const last = messages.at(-1);
        if (last?.role !== 'assistant' || !last.toolCalls?.length) return {};
        const message: AgentMessage = {
          id: crypto.randomUUID(),
          role: 'tool',
          content: JSON.stringify(result),
          toolResults: [{ toolCallId, result }],
        };
        return {
          messages: [...messages, message],
          pendingToolCalls: pendingToolCalls.filter((call) => call.id !== toolCallId),
        };
      }),
    setExecutingToolId: (id, isExecuting) =>
      set(({ executingToolIds }) => {
        const ids = new Set(executingToolIds);
        if (isExecuting) ids.add(id);
        else ids.delete(id);
        return { executingToolIds: ids };
      }),
    setPendingCardToolCall: (pendingCardToolCall) => set({ pendingCardToolCall }),
    clearPendingCardToolCall: () => set({ pendingCardToolCall: null }),
    setActiveCard: (activeCard) => set({ activeCard }),
    dismissCard: () => set({ activeCard: null }),

    setAIToolExecution: (id, execution) =>
      set(({ aiToolExecutions }) => ({ aiToolExecutions: new Map(aiToolExecutions).set(id, execution) })),
    updateAIToolExecution: (id, changes) =>
      set(({ aiToolExecutions }) => {
        const existing = aiToolExecutions.get(id);
        return existing ? { aiToolExecutions: new Map(aiToolExecutions).set(id, { ...existing, ...changes }) } : {};
      }),
    clearAIToolExecution: (id) =>
      set(({ aiToolExecutions }) => ({
        aiToolExecutions: new Map([...aiToolExecutions].filter(([known]) => known !== id)),
      })),
    clearAllAIToolExecutions: () => set({ aiToolExecutions: new Map() }),

    setMaterialGroups: (materialGroups) => set({ materialGroups, ...FIRST_SELECTION }),
    addMaterialGroup: (group) =>
      set(({ materialGroups }) => ({
        materialGroups: [...materialGroups, group],
        ...FIRST_SELECTION,
        selectedGroupIndex: materialGroups.length,
      })),
    updateMaterialGroup: (id, changes) =>
      set(({ materialGroups }) => ({
        materialGroups: changeById(materialGroups, id, (group) => ({ ...group, ...changes })),
      })),
    addIterationToGroup: (id, iteration) =>
      set(({ materialGroups }) => {
        const group = materialGroups.find((group) => group.id === id);
        if (!group) return {};
        const iterations = [...group.iterations, iteration];
        return {
          materialGroups: changeById(materialGroups, id, () => ({ ...group, iterations })),
          selectedIterationIndex: iterations.length - 1,
        };
      }),
    setMaterialsLoading: (materialsLoading) => set({ materialsLoading }),
    setSelectedGroupIndex: (index) =>
      set(({ selectedGroupIndex }) =>
        index === selectedGroupIndex ? {} : { ...FIRST_SELECTION, selectedGroupIndex: index },
      ),
    setSelectedIterationIndex: (index) =>
      set(({ selectedIterationIndex }) =>
        index === selectedIterationIndex ? {} : { selectedIterationIndex: index, selectedImageId: null },
      ),
    setSelectedImageId: (selectedImageId) => set({ selectedImageId }),

    setPreviewState: (previewState) => set({ previewState }),
    updatePreviewState: (changes) => set(({ previewState }) => ({ previewState: { ...previewState, ...changes } })),
    resetPreviewState: () => set({ previewState: DEFAULT_AGENT_PREVIEW_STATE }),

    requestImageReference: (imageId, prompt) => set({ composerRequest: { imageId, prompt } }),
    clearComposerRequest: () => set({ composerRequest: null }),
    setIsSidebarOpen: (isSidebarOpen) => set({ isSidebarOpen }),
    setIsPreviewCollapsed: (isPreviewCollapsed) => set({ isPreviewCollapsed }),
    setError: (error) => set({ error }),
    clearError: () => set({ error: null }),

    resetAgent: () => set(({ conversationEpoch }) => ({ ...INITIAL_STATE, conversationEpoch: conversationEpoch + 1 })),
    resetConversation: () =>
      set(({ conversationEpoch }) => ({ ...EMPTY_CONVERSATION, conversationEpoch: conversationEpoch + 1 })),
  })),
);

const getCurrentIteration = ({ materialGroups, selectedGroupIndex, selectedIterationIndex }: AgentState) =>
  materialGroups[selectedGroupIndex]?.iterations[selectedIterationIndex] ?? null;

function getSelectedImage(state: AgentState): AgentMaterialImage | null {
  const images = getCurrentIteration(state)?.images ?? [];
  return images.find(({ aiImageId }) => aiImageId === state.selectedImageId) ?? images[0] ?? null;
}

export const useCurrentAgentIteration = (): AgentMaterialIteration | null => useAgentStore(getCurrentIteration);

/** The selected image, or the first one by default. */
export const useSelectedAgentImage = (): AgentMaterialImage | null => useAgentStore(getSelectedImage);

/** The id of the image that the user means by "it". While new images are pending, that is the last selected one. */
export function getCurrentAgentImageId(): string | null {
  const state = useAgentStore.getState();
  return getSelectedImage(state)?.aiImageId ?? state.selectedImageId;
}

function changeById<Entry extends { readonly id: string }>(
  list: readonly Entry[],
  id: string,
  change: (entry: Entry) => Entry,
): readonly Entry[] {
  return list.map((entry) => (entry.id === id ? change(entry) : entry));
}

const withUniqueCalls = (message: AgentMessage): AgentMessage =>
  message.toolCalls ? { ...message, toolCalls: keepUniqueCalls(message.toolCalls) } : message;

/** Removes repeated calls because the service may send a call twice. */
function keepUniqueCalls(calls: readonly AgentToolCall[]): readonly AgentToolCall[] {
  const seen = new Set<string>();
  return calls.filter(({ id, name, arguments: args }) => {
    const key = id ? `id ${id}` : JSON.stringify([name, args]);
    return !seen.has(key) && seen.add(key);
  });
}
