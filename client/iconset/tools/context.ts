/** The common input and output of all icon-set tools. */
import type { IconSetAgentCall, IconSetReferenceImage } from '../generation-plan';

export interface IconSetToolContext {
  /** Null for guests. */
  readonly userId: string | null;
  readonly signal?: AbortSignal;
  readonly agent?: IconSetAgentCall;
  /** A style reference that the user has picked. */
  readonly referenceImageData?: readonly IconSetReferenceImage[];
}

/** The context with a signal, which never aborts when the caller gave none. */
export type RunningTool = IconSetToolContext & { readonly signal: AbortSignal };

export type ToolArguments = Readonly<Record<string, unknown>>;
export type ToolResult = Readonly<Record<string, unknown>>;
