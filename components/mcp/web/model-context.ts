/** The registry of tools that a page engine offers to agents inside it. Few engines have one. */
export interface WebTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: object;
  readonly annotations: object;
  readonly execute: (args: unknown) => Promise<string>;
}

export interface ModelContext {
  registerTool: (tool: WebTool, options: { readonly signal: AbortSignal }) => void;
}

type WithContext = { readonly modelContext?: ModelContext };

export function findModelContext(): ModelContext | null {
  if (typeof document === 'undefined') return null;
  return (document as WithContext).modelContext ?? (navigator as WithContext).modelContext ?? null;
}
