export interface WebTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: object;
  readonly annotations: object;
  readonly execute: (args: unknown) => Promise<string>;
}

/** The browser's registry of tools for its agents. Few browsers have one. */
export interface ModelContext {
  registerTool: (tool: WebTool, options: { readonly signal: AbortSignal }) => void;
}

type WithContext = { readonly modelContext?: ModelContext };

export function findModelContext(): ModelContext | null {
  if (typeof document === 'undefined') return null;
  return (document as WithContext).modelContext ?? (navigator as WithContext).modelContext ?? null;
}
