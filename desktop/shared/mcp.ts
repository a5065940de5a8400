/** Tool calls of external agents that a page handles. */
import { isConnectionLoss } from '@/lib/utils/describe-error';
import { errorMessage } from './data';
import type { GenerationMeta } from './materials';

export type McpToolContent =
  | { readonly type: 'text'; readonly text: string }
  /** Bytes in standard base64. */
  | { readonly type: 'image'; readonly data: string; readonly mimeType: string };

export interface McpToolResult {
  readonly content: readonly McpToolContent[];
  readonly structuredContent?: Readonly<Record<string, unknown>>;
  /** Absent in results with images, which count as successes. */
  readonly isError?: boolean;
}

export interface McpToolCallMessage {
  readonly id: string;
  readonly name: string;
  readonly arguments: Readonly<Record<string, unknown>>;
}

export interface McpToolResultMessage {
  readonly id: string;
  readonly result: McpToolResult;
}

export const SERVICE_UNREACHABLE =
  'The Glimbra service can’t be reached. Only tools that run on this device work until the connection is back.';

const PAID_RETRY_HINT =
  'Call the tool again with the same arguments within ten minutes: if the job was started, it is returned and not charged again.';

/** For paid jobs. */
export const ORDER_LOST = `The Glimbra service can’t be reached. It may have started the job before the connection was lost. ${PAID_RETRY_HINT}`;

export const ORDER_UNCONFIRMED = `The Glimbra service didn’t confirm the request, but may have started the job. ${PAID_RETRY_HINT}`;

/** An agent must not continue with another account unasked. */
export const ACCOUNT_CHANGED =
  'The user signed out of Glimbra or switched to another account before the call finished. Ask them before calling the tool again.';

/** Describes a failed call to the agent. `fallback` is for errors without a message. */
export const describeToolFailure = (error: unknown, fallback: string): string =>
  isConnectionLoss(error) ? SERVICE_UNREACHABLE : errorMessage(error, fallback);

export function failedToolCall(id: string, error: unknown): McpToolResultMessage {
  const text = describeToolFailure(error, 'Desktop MCP tool failed');
  const structuredContent = { error: 'desktop_mcp_tool_failed', message: text };
  return { id, result: { isError: true, content: [{ type: 'text', text }], structuredContent } };
}

export interface AIQueuedEvent {
  readonly tool: string;
  readonly jobId: string | null;
  readonly predictionIds: readonly string[];
  readonly generatedAt: number;
  readonly creditsReserved?: number;
  readonly creditsRemaining?: number;
  readonly generationMeta?: GenerationMeta;
}
