import type { CustomSize, DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import {
  addBackgroundLayer,
  deleteBackgroundLayer,
  mergeProcessingOptions,
  reorderBackgroundLayers,
  updateBackgroundLayer,
} from '@/lib/generator/change-style';
import { createDefaultProcessingOptions, type ProcessingOptions } from '@/lib/generator/processing-options';
import { isRecord } from '@/lib/utils/records';
import { desktopMcpEditingCapabilities } from '../catalogue/editing-capabilities';
import { type ToolArguments, textToolResult } from '../results';
import { type HostTool, persistSnapshot, readText, requireCurrentSnapshot, requireText, ToolFailure } from './context';

/** Keeps the items that fit, and drops members that are no lists. */
function readLists<Item>(value: Readonly<Record<string, unknown>>, isItem: (item: unknown) => item is Item) {
  return Object.fromEntries(
    Object.entries(value).flatMap(([name, items]) => (Array.isArray(items) ? [[name, items.filter(isItem)]] : [])),
  );
}

const isText = (value: unknown): value is string => typeof value === 'string';
const isCustomSize = (value: unknown): value is CustomSize =>
  isRecord(value) && isText(value.name) && typeof value.width === 'number' && typeof value.height === 'number';

/** Presets and sizes come from agents: what doesn't fit is left out. */
export const readSelection = ({ selectedPresets, selectedSizes, customSizes }: ToolArguments) => ({
  ...(Array.isArray(selectedPresets) && { selectedPresets: selectedPresets.filter(isText) }),
  ...(isRecord(selectedSizes) && { selectedSizes: readLists(selectedSizes, isText) }),
  ...(isRecord(customSizes) && { customSizes: readLists(customSizes, isCustomSize) }),
});

/** The part of the editor's state that a patch changes. */
const patchSnapshot = (snapshot: DesktopEditorSnapshot, patch: ToolArguments): DesktopEditorSnapshot => ({
  ...snapshot,
  processingOptions: mergeProcessingOptions(snapshot.processingOptions, patch.processingOptions),
  ...readSelection(patch),
});

type StyleChange = (current: ProcessingOptions, args: ToolArguments) => ProcessingOptions;

const changeStyle =
  (change: StyleChange): HostTool =>
  (args, context) => {
    const snapshot = requireCurrentSnapshot(context);
    const processingOptions = change(snapshot.processingOptions, args);
    return textToolResult({ editor: persistSnapshot(context, { ...snapshot, processingOptions }) });
  };

export const styleTools: Readonly<Record<string, HostTool>> = {
  glimbra_style_get_state: (_, { store }) =>
    textToolResult({
      editor: store.getCurrentEditorSnapshot(),
      editingCapabilities: desktopMcpEditingCapabilities,
    }),
  glimbra_style_update: (args, context) =>
    textToolResult({ editor: persistSnapshot(context, patchSnapshot(requireCurrentSnapshot(context), args)) }),
  glimbra_style_reset: changeStyle(createDefaultProcessingOptions),
  glimbra_style_layer_add: changeStyle((current, { layer }) => {
    if (!isRecord(layer)) throw new ToolFailure('invalid_request', 'layer is required');
    return addBackgroundLayer(current, layer, `desktop-mcp-layer-${Date.now()}`);
  }),
  glimbra_style_layer_update: changeStyle((current, args) => {
    const layerId = readText(args.layerId);
    if (!layerId || !isRecord(args.patch)) {
      throw new ToolFailure('invalid_request', 'layerId and patch are required');
    }
    return updateBackgroundLayer(current, layerId, args.patch);
  }),
  glimbra_style_layer_reorder: changeStyle((current, { orderedIds }) => {
    const ids = Array.isArray(orderedIds) ? orderedIds.filter(isText) : [];
    if (ids.length === 0) throw new ToolFailure('invalid_request', 'orderedIds is required');
    return reorderBackgroundLayers(current, ids);
  }),
  glimbra_style_layer_delete: changeStyle((current, args) => {
    const [layerId = ''] = requireText(args, ['layerId'], 'layerId is required');
    return deleteBackgroundLayer(current, layerId);
  }),
};
