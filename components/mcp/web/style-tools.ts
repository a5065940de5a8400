import { captureEditorSnapshot, readSelectedSizes } from '@/client/editor/editor-snapshot';
import {
  addBackgroundLayer,
  deleteBackgroundLayer,
  mergeProcessingOptions,
  reorderBackgroundLayers,
  updateBackgroundLayer,
} from '@/lib/generator/change-style';
import { createDefaultProcessingOptions, type ProcessingOptions } from '@/lib/generator/processing-options';
import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { useEditorStore } from '@/stores/editor';
import type { ToolArguments } from '../tool-results';
import { normalizeWebCustomSizes } from './web-snapshot';
import { type WebToolResult, webFailure } from './web-tool-result';

const getEditorState = (): WebToolResult => ({ editor: captureEditorSnapshot() });
const invalid = (message: string): WebToolResult => webFailure('invalid_request', message);

function change(style: (current: ProcessingOptions) => ProcessingOptions): WebToolResult {
  const editor = useEditorStore.getState();
  editor.setProcessingOptions(style(editor.processingOptions));
  return getEditorState();
}

function updateStyle(args: ToolArguments): WebToolResult {
  const editor = useEditorStore.getState();
  const { processingOptions, selectedPresets, selectedSizes } = args;
  if (isRecord(processingOptions)) change((current) => mergeProcessingOptions(current, processingOptions));
  if (Array.isArray(selectedPresets)) {
    editor.setSelectedPresets(selectedPresets.filter((name) => typeof name === 'string'));
  }
  // Presets that `selectedSizes` doesn't contain keep their sizes.
  if (isRecord(selectedSizes)) {
    editor.setSelectedSizes({ ...editor.selectedSizes, ...readSelectedSizes(selectedSizes) });
  }
  editor.setCustomSizes({ ...editor.customSizes, ...normalizeWebCustomSizes(args.customSizes) });
  return getEditorState();
}

export const styleTools = {
  getState: getEditorState,
  update: updateStyle,
  reset: () => change(createDefaultProcessingOptions),
  addLayer: ({ layer }: ToolArguments) =>
    isRecord(layer)
      ? change((current) => addBackgroundLayer(current, layer, `webmcp-layer-${Date.now()}`))
      : invalid('layer is required.'),
  updateLayer: ({ layerId, patch }: ToolArguments) => {
    const id = nonEmptyText(layerId);
    if (!id || !isRecord(patch)) return invalid('layerId and patch are required.');
    return change((current) => updateBackgroundLayer(current, id, patch));
  },
  reorderLayers: ({ orderedIds }: ToolArguments) => {
    const ids = Array.isArray(orderedIds) ? orderedIds.filter((id) => typeof id === 'string') : [];
    if (ids.length === 0) return invalid('orderedIds is required.');
    return change((current) => reorderBackgroundLayers(current, ids));
  },
  deleteLayer: ({ layerId }: ToolArguments) => {
    const id = nonEmptyText(layerId);
    return id ? change((current) => deleteBackgroundLayer(current, id)) : invalid('layerId is required.');
  },
};
