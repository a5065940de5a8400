import { useEffect } from 'react';
import type { PlatformPreset } from '@/lib/generator/presets';
import { isRecord } from '@/lib/utils/records';
import { iconSetWebTools } from './web/icon-set-web-tools';
import { findModelContext } from './web/model-context';
import { createWebTools, type WebToolDefinition } from './web/web-tools';

export interface WebMcpBridgeProps {
  readonly presets: readonly PlatformPreset[];
  /** Where no editor is shown. */
  readonly iconsetOnly?: boolean;
}

/** Offers the editor's tools to an agent inside the page engine, where the engine has a place for them. */
export function WebMcpBridge({ presets, iconsetOnly = false }: WebMcpBridgeProps): null {
  useEffect(() => {
    const context = findModelContext();
    if (!context) return;
    const controller = new AbortController();
    const { signal } = controller;
    const tools = iconsetOnly ? iconSetWebTools : [...createWebTools(presets), ...iconSetWebTools];
    for (const { run, ...definition } of tools) {
      const execute = (args: unknown) => answer(definition.name, run, args, signal);
      context.registerTool({ ...definition, execute }, { signal });
    }
    return () => controller.abort();
  }, [presets, iconsetOnly]);
  return null;
}

async function answer(
  name: string,
  run: WebToolDefinition['run'],
  args: unknown,
  signal: AbortSignal,
): Promise<string> {
  try {
    return JSON.stringify(await run(isRecord(args) ? args : {}, signal), null, 2);
  } catch (error) {
    console.error(`[WebMCP] ${name} failed:`, error);
    const message = (error instanceof Error && error.message) || 'The WebMCP tool failed.';
    return JSON.stringify({ error: 'tool_failed', message }, null, 2);
  }
}
