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
import type { ToolArguments } from '../tool-answers';
import { type WebAnswer, webFailure } from './answers';
import { normalizeWebCustomSizes } from './web-snapshot';

const answerEditor = (): WebAnswer => ({ editor: captureEditorSnapshot() });
const invalid = (message: string): WebAnswer => webFailure('invalid_request', message);

function change(style: (current: ProcessingOptions) => ProcessingOptions): WebAnswer {
  const editor = useEditorStore.getState();
  editor.setProcessingOptions(style(editor.processingOptions));
  return answerEditor();
}

function updateStyle(args: ToolArguments): WebAnswer {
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
  return answerEditor();
}

export const styleTools = {
  getState: answerEditor,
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
