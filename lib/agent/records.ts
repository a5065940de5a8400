// The records of an agent conversation: the service's records as pages use them, and what pages add.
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
  /** An `AgentToolOutcome`, or an `AgentCardAnswer` when the user answered a card. */
  readonly result: unknown;
}

/** The outcome of a tool call, as the agent reads it. */
export interface AgentToolOutcome {
  readonly success: boolean;
  readonly result?: unknown;
  readonly error?: string;
  /** Set when the service wants a card shown beside the result. "payment" is the only type so far. */
  readonly showCard?: boolean;
  readonly cardType?: string;
  readonly cardData?: Readonly<Record<string, unknown>>;
}

/** A tool call whose arguments are still arriving. */
export interface StreamingToolCall {
  readonly id: string;
  readonly name: string;
  readonly partialArguments: ToolArguments;
}
/** Keyed by position in the turn, in the order in which the calls began. */
export type StreamingToolCalls = ReadonlyMap<number, StreamingToolCall>;

export interface AgentMessageMetadata {
  readonly imageReferences?: readonly AgentImageReference[];
  readonly uiVariant?: 'error';
  /** Set for messages that exist only in this page. */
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

/** The results of one generation: the original images and their edits. */
export interface AgentMaterialGroup {
  readonly id: string;
  readonly conversationId: string;
  readonly groupIndex: number;
  readonly prompt: string;
  readonly model: string;
  /** Sorted by `iterationIndex`. */
  readonly iterations: readonly AgentMaterialIteration[];
  readonly createdAt: string;
}

export interface AgentMaterialIteration {
  readonly id: string;
  readonly groupId: string;
  /** 0 for the original images, higher for edits. */
  readonly iterationIndex: number;
  readonly editPrompt: string | null;
  readonly createdAt: string;
  /** Empty while the images are being generated. */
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

/**
 * Asks the composer to refer to an image, and to replace its draft with the prompt if there is one. Without an image, the
 * prompt only fills an empty text box.
 */
export interface AgentComposerRequest {
  readonly imageId?: string;
  readonly prompt?: string;
}

/** The limit on messages per day, and how many are left. */
export interface DailyInteractionLimit {
  readonly limit: number;
  readonly count: number;
  readonly remaining: number;
  /** Milliseconds since 1970. */
  readonly resetAt: number;
  /** A name such as "Asia/Tokyo". */
  readonly timeZone: string;
}
