import { useEffect } from 'react';
import { describeToolFailure } from '@/desktop/shared/mcp';
import type { PlatformPreset } from '@/lib/generator/presets';
import { isRecord } from '@/lib/utils/records';
import { iconSetWebTools } from './web/icon-set-web-tools';
import { findModelContext } from './web/model-context';
import { createWebTools, type WebToolDefinition } from './web/web-tools';

export interface WebMcpBridgeProps {
  readonly presets: readonly PlatformPreset[];
  /** For pages without an editor. */
  readonly iconsetOnly?: boolean;
}

/** Registers the editor's tools for agents in the browser, if the browser supports this. */
export function WebMcpBridge({ presets, iconsetOnly = false }: WebMcpBridgeProps): null {
  useEffect(() => {
    const context = findModelContext();
    if (!context) return;
    const controller = new AbortController();
    const { signal } = controller;
    const tools = iconsetOnly ? iconSetWebTools : [...createWebTools(presets), ...iconSetWebTools];
    for (const { run, ...definition } of tools) {
      const execute = (args: unknown) => executeTool(definition.name, run, args, signal);
      context.registerTool({ ...definition, execute }, { signal });
    }
    return () => controller.abort();
  }, [presets, iconsetOnly]);
  return null;
}

async function executeTool(
  name: string,
  run: WebToolDefinition['run'],
  args: unknown,
  signal: AbortSignal,
): Promise<string> {
  try {
    return JSON.stringify(await run(isRecord(args) ? args : {}, signal), null, 2);
  } catch (error) {
    console.error(`[WebMCP] ${name} failed:`, error);
    const message = describeToolFailure(error, 'The WebMCP tool failed.');
    return JSON.stringify({ error: 'tool_failed', message }, null, 2);
  }
}
