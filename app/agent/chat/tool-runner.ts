// Runs the agent's tools: those of the service, of icon sets, and of the preview. Errors become outcomes for the agent.
import type { AgentPreviewState } from '@/lib/agent/preview-state';
import { executeAgentPreviewTool, isAgentPreviewTool } from '@/lib/agent/preview-tools';
import type { AgentToolCall, AgentToolOutcome, ToolArguments } from '@/lib/agent/records';
import { isIconSetTool } from '@/lib/icon-set/tool-definitions';
import { isRecord, textOrUndefined } from '@/lib/utils/records';
import { useAgentStore } from '@/stores/agent';
import { isBackendTool } from '../tools/catalogue';
import { isAsyncAiTool } from '../tools/tool-kinds';
import type { AgentFetch } from './agent-fetch';
import { executeBackendTool } from './backend-tool';
import { describeToolError } from './error-text';

export interface ToolRunnerOptions {
  readonly agentFetch: AgentFetch;
  readonly userId: string;
}

/**
 * `previewState` is the state after the call. It is the one passed in unless a preview tool
 * returned another, so the caller can hand it to the next call.
 */
export interface ToolRun {
  readonly outcome: AgentToolOutcome;
  readonly previewState: AgentPreviewState;
}

/**
 * Being listed isn't enough: `isPaidCall` counts these only with the action 'generate'. An
 * `iconset_revise` call with another action is aborted by a stop, like a free tool.
 */
const PAID_ICON_SET_TOOLS: readonly string[] = ['iconset_generate', 'iconset_revise', 'iconset_regenerate_item'];

/** Whether the call may cost credits. Stopping the agent doesn't abort such a call. */
export const isPaidCall = ({ name, arguments: args }: AgentToolCall): boolean =>
  isAsyncAiTool(name) || (PAID_ICON_SET_TOOLS.includes(name) && args.action === 'generate');

/** Rejects only when the signal is aborted. */
export async function runAgentTool(
  call: AgentToolCall,
  previewState: AgentPreviewState,
  signal: AbortSignal,
  options: ToolRunnerOptions,
): Promise<ToolRun> {
  const { name } = call;
  // The conversation is noted before the first `await`, so that the `finally` block can tell
  // whether the user has left it.
  const { setExecutingToolId, currentConversationId } = useAgentStore.getState();
  const withState = (outcome: AgentToolOutcome): ToolRun => ({ outcome, previewState });
  setExecutingToolId(call.id, true);
  try {
    if (isIconSetTool(name)) return withState(await runIconSetTool(call, signal, options.userId));
    if (isBackendTool(name)) {
      const outcome = await executeBackendTool(call, options, signal);
      const isExport = name === 'trigger_export' && outcome.success;
      return withState(isExport ? await finishExport(outcome.result, previewState, signal) : outcome);
    }
    if (isAgentPreviewTool(name)) return runPreviewTool(call, previewState);
    // An unknown name becomes a failed outcome instead of an exception, so the agent still gets a
    // result for the call.
    return withState({ success: false, error: `Unsupported tool: ${name}` });
  } finally {
    // Runs after an abort too. If another conversation is open by now, its executing marks are
    // left alone.
    if (useAgentStore.getState().currentConversationId === currentConversationId) setExecutingToolId(call.id, false);
  }
}

async function runIconSetTool(call: AgentToolCall, signal: AbortSignal, userId: string): Promise<AgentToolOutcome> {
  const { setWorkspace, currentConversationId } = useAgentStore.getState();
  // Switches before the tool is loaded, and doesn't switch back when the tool fails.
  setWorkspace('iconset');
  try {
    // Loaded on first use. As the import is inside the `try`, a failure to load also becomes an
    // outcome.
    const { executeIconSetTool } = await import('@/client/iconset/tools/execute-icon-set-tool');
    const agent = { conversationId: currentConversationId ?? '', toolCallId: call.id };
    const result = await executeIconSetTool(call.name, completeArguments(call), { userId, signal, agent });
    // Discards a result that arrives after the abort. The exception lands in the `catch` below,
    // where the same check throws again.
    signal.throwIfAborted();
    return { success: true, result };
  } catch (error) {
    // An abort has to reject instead of becoming a failed outcome, because the dispatcher skips
    // the call only when the promise rejects with its signal aborted.
    signal.throwIfAborted();
    return { success: false, error: describeToolError(error, 'Iconset action failed') };
  }
}

/** Uses the call's id as the request id of an order, so that a repeated call isn't ordered twice. */
function completeArguments({ id, name, arguments: args }: AgentToolCall): ToolArguments {
  if (name === 'iconset_export') return { ...args, download: true };
  const isOrder = name === 'iconset_generate' || name === 'iconset_regenerate_item';
  // A request id in the arguments wins. Without one, a call with the id 'c1' is ordered as 'c1',
  // and running that call again sends the same request id.
  return isOrder ? { ...args, requestId: args.requestId ?? id } : args;
}

/** Creates and saves the icon pack because the service only chooses the image. */
async function finishExport(
  result: unknown,
  previewState: AgentPreviewState,
  signal: AbortSignal,
): Promise<AgentToolOutcome> {
  const { imageId, platform, format } = isRecord(result) ? result : {};
  // Read from the store after the service has responded, so images that were added during the
  // request are found. The search covers all groups and iterations, not just the latest.
  const image = useAgentStore
    .getState()
    .materialGroups.flatMap(({ iterations }) => iterations.flatMap(({ images }) => images))
    .find(({ aiImageId }) => aiImageId === imageId);
  if (!image) return { success: false, error: 'The export image is no longer available' };
  try {
    const { exportAgentMaterial } = await import('../export-agent-material');
    const fileFormat = textOrUndefined(format);
    return {
      success: true,
      result: await exportAgentMaterial(image, String(platform), fileFormat, previewState, signal),
    };
  } catch (error) {
    signal.throwIfAborted();
    return { success: false, error: describeToolError(error, 'Export failed') };
  }
}

/**
 * Runs synchronously, so it takes no signal. After an exception it returns the very state object
 * it was given; the dispatcher compares states by identity and so sees no change to store.
 */
export function runPreviewTool(call: AgentToolCall, previewState: AgentPreviewState): ToolRun {
  try {
    const { state, result } = executeAgentPreviewTool(call, previewState);
    return { outcome: result, previewState: state };
  } catch (error) {
    console.error('[Agent] Frontend tool error:', error);
    const outcome = { success: false, error: describeToolError(error, 'Frontend tool execution failed') };
    return { outcome, previewState };
  }
}
