// What an agent's conversation is made of: the service's records as the page uses them, and what the page adds.
import type { GenerationMeta } from '@/desktop/shared/materials';

export interface AgentConversation {
  readonly id: string;
  readonly title: string;
  /** A time as text, such as "2026-01-05T09:00:00.000Z". */
  readonly updatedAt: string;
}

export type ToolArguments = Readonly<Record<string, unknown>>;

export interface AgentToolCall {
  readonly id: string;
  readonly name: string;
  readonly arguments: ToolArguments;
}

export interface AgentToolResult {
  readonly toolCallId: string;
  /** An `AgentToolOutcome`, or an `AgentCardAnswer` when the user gave it. */
  readonly result: unknown;
}

/** How a tool ended, for the agent to read. */
export interface AgentToolOutcome {
  readonly success: boolean;
  readonly result?: unknown;
  readonly error?: string;
  /** The service asks for a card beside the result: so far only "payment". */
  readonly showCard?: boolean;
  readonly cardType?: string;
  readonly cardData?: Readonly<Record<string, unknown>>;
}

/** A call whose arguments still arrive. */
export interface StreamingToolCall {
  readonly id: string;
  readonly name: string;
  readonly partialArguments: ToolArguments;
}
/** By their place in the turn, in the order in which they began. */
export type StreamingToolCalls = ReadonlyMap<number, StreamingToolCall>;

export interface AgentMessageMetadata {
  readonly imageReferences?: readonly AgentImageReference[];
  readonly uiVariant?: 'error';
  /** Only this page knows it. */
  readonly transient?: boolean;
  readonly errorCode?: string;
}

export interface AgentMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant' | 'tool';
  readonly content: string;
  readonly toolCalls?: readonly AgentToolCall[];
  readonly toolResults?: readonly AgentToolResult[];
  readonly metadata?: AgentMessageMetadata;
}

/** All that came of one generation: the originals and their edits. */
export interface AgentMaterialGroup {
  readonly id: string;
  readonly conversationId: string;
  readonly groupIndex: number;
  readonly prompt: string;
  readonly model: string;
  /** By `iterationIndex`. */
  readonly iterations: readonly AgentMaterialIteration[];
  readonly createdAt: string;
}

export interface AgentMaterialIteration {
  readonly id: string;
  readonly groupId: string;
  /** 0 is the first generation, edits follow. */
  readonly iterationIndex: number;
  readonly editPrompt: string | null;
  readonly createdAt: string;
  /** Empty while they are made. */
  readonly images: readonly AgentMaterialImage[];
}

export interface AgentMaterialImage {
  readonly id: string;
  /** The image's id in the account. */
  readonly aiImageId: string;
  readonly gridPosition: number;
  readonly imageUrl: string;
  readonly thumbnailUrl?: string;
  readonly displayName?: string;
  readonly generationMeta?: GenerationMeta;
}

/** An image with its place in the conversation. */
export interface AgentImageReference extends AgentMaterialImage {
  readonly groupIndex: number;
  readonly iterationIndex: number;
}

/** The progress of an AI tool. */
export interface AiToolExecution {
  readonly toolCallId: string;
  readonly toolName: string;
  readonly status: 'executing' | 'completed' | 'failed';
  /** Milliseconds since 1970. */
  readonly startedAt: number;
  readonly completedAt?: number;
  /** Hundredths of a credit. */
  readonly cost?: number;
  readonly imageCount?: number;
  readonly completedCount?: number;
  readonly error?: string;
}

export type AgentWorkspace = 'app-icon' | 'iconset';

/** Asked of the composer: refer to this image, and with a prompt write that too. */
export interface AgentComposerRequest {
  readonly imageId: string;
  readonly prompt?: string;
}

/** How many messages a day are left. */
export interface DailyInteractionLimit {
  readonly limit: number;
  readonly count: number;
  readonly remaining: number;
  /** Milliseconds since 1970. */
  readonly resetAt: number;
  /** A name such as "Asia/Tokyo". */
  readonly timeZone: string;
}
