/** The tools with which the agent changes its preview's style. */
import { createDefaultBackgroundLayer } from '../generator/processing-options';
import { isRecord } from '../utils/records';
import {
  applyBackgroundLayerPatch,
  describeBackgroundLayers,
  isNumber,
  readNumber,
  resolveBackgroundLayerIndex,
} from './background-layers';
import { findBadColor } from './preview-colors';
import { type AgentPreviewState, DEFAULT_AGENT_PREVIEW_STATE } from './preview-state';
import { updateIconPosition, updateStyle } from './preview-style-tools';
import type { AgentMessage, AgentToolCall, AgentToolOutcome, ToolArguments } from './records';

export interface PreviewToolRun {
  /** The given state when the tool fails or only reads. */
  readonly state: AgentPreviewState;
  readonly result: AgentToolOutcome;
}

type PreviewTool = (state: AgentPreviewState, args: ToolArguments) => PreviewToolRun;

const describe = (state: AgentPreviewState, message: string): PreviewToolRun => ({
  state,
  result: describeBackgroundLayers(message, state),
});

/** Wraps a tool that needs a layer. The tool fails when the named layer doesn't exist. */
const withLayer =
  (run: (state: AgentPreviewState, args: ToolArguments, index: number) => PreviewToolRun): PreviewTool =>
  (state, args) => {
    const index = resolveBackgroundLayerIndex(state, args, { strictExplicitTarget: true });
    return index < 0 ? { state, result: describeMissingLayer(args) } : run(state, args, index);
  };

function describeMissingLayer({ layerId, layerIndex }: ToolArguments): AgentToolOutcome {
  let target = 'the requested layer';
  if (typeof layerId === 'string' && layerId.trim()) target = `ID "${layerId}"`;
  else if (isNumber(layerIndex)) target = `index ${Math.max(1, Math.floor(layerIndex))}`;
  return { success: false, error: `Background layer ${target} was not found.` };
}

function patchLayer(state: AgentPreviewState, args: ToolArguments, index: number, select: boolean): PreviewToolRun {
  const layers = state.backgroundLayers.map((layer, position) =>
    position === index ? applyBackgroundLayerPatch(layer, args) : layer,
  );
  const selected = select ? (layers[index]?.id ?? null) : state.selectedBackgroundLayerId;
  return describe(
    { ...state, backgroundLayers: layers, selectedBackgroundLayerId: selected },
    'Background layer updated.',
  );
}

const addLayer: PreviewTool = (state, args) => {
  const layer = applyBackgroundLayerPatch(createDefaultBackgroundLayer(`layer-${crypto.randomUUID()}`), args);
  const count = state.backgroundLayers.length;
  const index = isNumber(args.insertIndex) ? clampIndex(Math.floor(args.insertIndex) - 1, count) : count;
  return describe(
    {
      ...state,
      backgroundLayers: state.backgroundLayers.toSpliced(index, 0, layer),
      selectedBackgroundLayerId: args.select === false ? state.selectedBackgroundLayerId : layer.id,
    },
    'Background layer added.',
  );
};

const removeLayer = withLayer((state, _, index) => {
  const removed = state.backgroundLayers[index];
  const layers = state.backgroundLayers.toSpliced(index, 1);
  const below = layers[Math.max(0, index - 1)] ?? layers[0];
  const selected =
    removed?.id === state.selectedBackgroundLayerId ? (below?.id ?? null) : state.selectedBackgroundLayerId;
  return describe(
    { ...state, backgroundLayers: layers, selectedBackgroundLayerId: selected },
    'Background layer removed.',
  );
});

const reorderLayer = withLayer((state, args, index) => {
  const layer = state.backgroundLayers[index];
  const last = state.backgroundLayers.length - 1;
  const targetIndex = clampIndex(findTargetIndex(args, index, last), last);
  if (!layer || targetIndex === index) return describe(state, 'Background layer order unchanged.');
  const layers = state.backgroundLayers.toSpliced(index, 1).toSpliced(targetIndex, 0, layer);
  return describe({ ...state, backgroundLayers: layers }, 'Background layer reordered.');
});

function findTargetIndex({ toIndex, position }: ToolArguments, index: number, last: number): number {
  if (isNumber(toIndex)) return Math.floor(toIndex) - 1;
  const targets = new Map<unknown, number>([
    ['front', last],
    ['back', 0],
    ['forward', index + 1],
    ['backward', index - 1],
  ]);
  return targets.get(position) ?? index;
}

const clampIndex = (index: number, last: number) => Math.min(last, Math.max(0, index));

const selectLayer: PreviewTool = (state, args) => {
  const index = resolveBackgroundLayerIndex(state, args, { fallbackToSelected: false, strictExplicitTarget: true });
  const layer = state.backgroundLayers[index];
  if (!layer) return { state, result: describeMissingLayer(args) };
  return describe({ ...state, selectedBackgroundLayerId: layer.id }, 'Background layer selected.');
};

const adjust =
  (field: 'brightness' | 'contrast', name: string): PreviewTool =>
  (state, { value }) => {
    const next = readNumber(value, -100, 100) ?? state[field];
    return {
      state: next === state[field] ? state : { ...state, [field]: next },
      result: { success: true, result: { message: `${name} adjusted to ${next}`, [field]: next } },
    };
  };

const TOOLS: ReadonlyMap<string, PreviewTool> = new Map<string, PreviewTool>([
  ['get_background_layers', (state) => describe(state, 'Current background layers.')],
  ['modify_background', withLayer((state, args, index) => patchLayer(state, args, index, true))],
  ['add_background_layer', addLayer],
  ['update_background_layer', withLayer((state, args, index) => patchLayer(state, args, index, args.select === true))],
  ['remove_background_layer', removeLayer],
  ['reorder_background_layer', reorderLayer],
  ['select_background_layer', selectLayer],
  ['adjust_brightness', adjust('brightness', 'Brightness')],
  ['adjust_contrast', adjust('contrast', 'Contrast')],
  ['update_style_editor', updateStyle],
  ['update_icon_position', updateIconPosition],
]);

export const isAgentPreviewTool = (name: string): boolean => TOOLS.has(name);

export function executeAgentPreviewTool(call: AgentToolCall, state: AgentPreviewState): PreviewToolRun {
  const run = TOOLS.get(call.name);
  if (!run) return { state, result: { success: false, error: `Unknown frontend tool: ${call.name}` } };
  const args = isRecord(call.arguments) ? call.arguments : {};
  const badColor = findBadColor(args);
  if (badColor === undefined) return run(state, args);
  return {
    state,
    result: { success: false, error: `"${badColor}" is not a valid color. Use a format like #FF7A00 or #FF7A0080.` },
  };
}

/** Rebuilds the preview's style from the tool calls of a stored conversation. */
export function replayAgentPreviewTools(messages: readonly AgentMessage[]): AgentPreviewState {
  const calls = new Map<string, AgentToolCall>();
  let state = DEFAULT_AGENT_PREVIEW_STATE;
  for (const { role, toolCalls = [], toolResults = [] } of messages) {
    if (role === 'assistant') {
      for (const call of toolCalls) if (isAgentPreviewTool(call.name)) calls.set(call.id, call);
    }
    if (role !== 'tool') continue;
    for (const { toolCallId, result } of toolResults) {
      const call = calls.get(toolCallId);
      calls.delete(toolCallId);
      if (!call || (isRecord(result) && result.success === false)) continue;
      const run = executeAgentPreviewTool(call, state);
      if (run.result.success) state = adoptLayerIds(run.state, result);
    }
  }
  return state;
}

/** Replayed tools create layers with new ids. Replaces them with the stored ones, which the agent uses. */
function adoptLayerIds(state: AgentPreviewState, stored: unknown): AgentPreviewState {
  const described = isRecord(stored) && isRecord(stored.result) ? stored.result.layers : null;
  if (!Array.isArray(described) || described.length !== state.backgroundLayers.length) return state;
  const ids = described.map((layer) => (isRecord(layer) && typeof layer.id === 'string' ? layer.id : ''));
  if (ids.includes('') || new Set(ids).size < ids.length) return state;
  if (state.backgroundLayers.every(({ id }, index) => id === ids[index])) return state;
  const selected = state.backgroundLayers.findIndex(({ id }) => id === state.selectedBackgroundLayerId);
  return {
    ...state,
    backgroundLayers: state.backgroundLayers.map((layer, index) => ({ ...layer, id: ids[index] ?? layer.id })),
    selectedBackgroundLayerId: ids[selected] ?? null,
  };
}
