/** What all tools for icon sets get and answer. */
import type { IconSetAgentCall, IconSetReferenceImage } from '../generation-plan';

export interface IconSetToolContext {
  /** Null for the guest. */
  readonly userId: string | null;
  readonly signal?: AbortSignal;
  readonly agent?: IconSetAgentCall;
  /** A style reference that the user has picked. */
  readonly referenceImageData?: readonly IconSetReferenceImage[];
}

/** With its signal: who gives none never stops. */
export type RunningTool = IconSetToolContext & { readonly signal: AbortSignal };

export type ToolArguments = Readonly<Record<string, unknown>>;
export type ToolResult = Readonly<Record<string, unknown>>;
