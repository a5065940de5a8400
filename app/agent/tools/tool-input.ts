import type { ToolSchema } from '@/lib/icon-set/tool-definitions';

export type ToolInput = readonly [
  name: string,
  description: string,
  properties: Readonly<Record<string, ToolSchema>>,
  required?: readonly string[],
];
