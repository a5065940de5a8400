import type { ToolSchema } from '@/lib/icon-set/tool-definitions';

/** Name, description, input fields, and which of them must be there. */
export type ToolInput = readonly [
  name: string,
  description: string,
  properties: Readonly<Record<string, ToolSchema>>,
  required?: readonly string[],
];
