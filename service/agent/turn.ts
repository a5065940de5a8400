// One turn of the agent as data: the text it writes, the tools it calls, and how it ends.
import type { ToolResult } from '../state/conversations';

export interface PlannedCall {
  readonly name: string;
  readonly arguments: Readonly<Record<string, unknown>>;
  /** Plans the turn after the call's result has arrived. Without it, the agent writes a sentence about the result. */
  readonly next?: (result: ToolResult['result']) => Turn;
}

export interface Turn {
  readonly text?: string;
  readonly calls?: readonly PlannedCall[];
  readonly end?: 'error' | 'loop' | 'blocked' | 'cut';
  /** The pause between two pieces of the text. */
  readonly pieceMs?: number;
}
