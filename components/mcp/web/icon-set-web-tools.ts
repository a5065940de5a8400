import { ACCOUNT_CHANGED } from '@/desktop/shared/mcp';
import { ICONSET_TOOLS } from '@/lib/icon-set/tool-definitions';
import { getSessionUserId, onSessionUserChange } from '@/stores/session';
import type { ToolArguments } from '../tool-results';
import type { WebToolResult } from './web-tool-result';
import type { WebToolDefinition } from './web-tools';

export const iconSetWebTools: readonly WebToolDefinition[] = ICONSET_TOOLS.map((definition) => ({
  ...definition,
  name: `glimbra_${definition.name}`,
  run: (args, signal) => runIconSetTool(definition.name, args, signal),
}));

/** Aborted when the user changes or the tools are unregistered. */
async function runIconSetTool(name: string, args: ToolArguments, registration: AbortSignal): Promise<WebToolResult> {
  const { executeIconSetTool } = await import('@/client/iconset/tools/execute-icon-set-tool');
  const userId = getSessionUserId();
  const account = new AbortController();
  const unsubscribe = onSessionUserChange(() => account.abort(new Error(ACCOUNT_CHANGED)));
  const signal = AbortSignal.any([registration, account.signal]);
  try {
    const result = await executeIconSetTool(name, args, { userId, signal });
    signal.throwIfAborted();
    return result;
  } finally {
    unsubscribe();
  }
}
