/** The tools with which the agent changes its preview's style. */
import type { AgentPreviewState } from './preview-state';
import type { AgentToolCall, AgentToolOutcome } from './records';

const NAMES: readonly string[] = [
  'get_background_layers',
  'modify_background',
  'add_background_layer',
  'update_background_layer',
  'remove_background_layer',
  'reorder_background_layer',
  'select_background_layer',
  'adjust_brightness',
  'adjust_contrast',
  'update_style_editor',
  'update_icon_position',
];

export const isAgentPreviewTool = (name: string): boolean => NAMES.includes(name);

export interface PreviewToolRun {
  /** The state that was given, when nothing has changed. */
  readonly state: AgentPreviewState;
  readonly result: AgentToolOutcome;
}

export function executeAgentPreviewTool(call: AgentToolCall, state: AgentPreviewState): PreviewToolRun {
  return { state, result: { success: false, error: `Unknown frontend tool: ${call.name}` } };
}
