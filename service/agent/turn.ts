// What the agent does in one turn, as data: it speaks, calls tools, and stops.
import type { ToolResult } from '../state/conversations';

export interface PlannedCall {
  readonly name: string;
  readonly arguments: Readonly<Record<string, unknown>>;
  /** What follows once the call is answered; the agent otherwise says a sentence. */
  readonly next?: (result: ToolResult['result']) => Turn;
}

export interface Turn {
  readonly text?: string;
  readonly calls?: readonly PlannedCall[];
  readonly end?: 'error' | 'loop' | 'blocked' | 'cut';
  /** Between two pieces of the text. */
  readonly pieceMs?: number;
}
