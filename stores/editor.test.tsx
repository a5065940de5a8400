import { beforeEach, expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { type EditorImageEntry, useCanExport, useCurrentPreviewUrl, useEditorStore } from './editor';

const image: EditorImageEntry = { id: 'mat_1', file: null, preview: 'glimbra-local://material/mat_1' };
const editor = useEditorStore.getState;

beforeEach(() => editor().resetEditor());

test.each<[change: string, run: () => void, marks: boolean]>([
  [
    'setting an equal style counts as an unsaved change',
    () => editor().setProcessingOptions(createDefaultProcessingOptions()),
    true,
  ],
  ['scaling the icon counts as an unsaved change', () => editor().updateIconScale(80), true],
  ['changing the shadow counts as an unsaved change', () => editor().updateShadow({ blur: 3 }), true],
  [
    'changing an unknown layer counts as an unsaved change',
    () => editor().updateBackgroundLayer('nowhere', { margin: 4 }),
    true,
  ],
  ['toggling a preset counts as an unsaved change', () => editor().togglePreset('ios'), true],
  ['selecting several presets does not count as an unsaved change', () => editor().setSelectedPresets(['ios']), false],
  [
    'changing export options does not count as an unsaved change',
    () => editor().updateExportOptions({ scales: [1, 2] }),
    false,
  ],
  ['adding an image does not count as an unsaved change', () => editor().setUploadedImages([image]), false],
])('%s', (_, run, marks) => {
  run();
  expect(editor().hasUnsavedChanges).toBe(marks);
});

test('changes affect only their own fields', () => {
  const before = editor().processingOptions;
  editor().updateShadow({ blur: 3 });
  editor().updateExportOptions({ formats: ['webp'] });
  editor().updateBackgroundLayer('nowhere', { margin: 4 });
  editor().updateBackgroundLayer('default', { margin: 8 });
  const defaults = createDefaultProcessingOptions();
  expect(before).toEqual(defaults);
  expect(editor().processingOptions).toEqual({
    ...defaults,
    shadow: { ...defaults.shadow, blur: 3 },
    exportOptions: { ...defaults.exportOptions, formats: ['webp'] },
    backgroundLayers: [{ ...defaults.backgroundLayers[0], margin: 8 }],
  });

  editor().togglePreset('ios');
  editor().togglePreset('web');
  editor().togglePreset('ios');
  expect(editor().selectedPresets).toEqual(['web']);

  editor().setProcessingOptions({ iconScale: 70 });
  expect(editor().processingOptions).toEqual({ ...defaults, iconScale: 70 });
  editor().resetEditor();
  expect(editor()).toMatchObject({ processingOptions: defaults, selectedPresets: [], hasUnsavedChanges: false });
});

test('an icon can be exported when it has an image and a platform, and no export is running', async () => {
  const { result, act } = await renderHook(() => [useCurrentPreviewUrl(), useCanExport()]);
  await act(() => editor().setSelectedPresets(['ios']));
  expect(result.current).toEqual([null, false]);
  await act(() => editor().setUploadedImages([{ ...image, preview: '' }, image]));
  expect(result.current).toEqual([null, false]);
  await act(() => editor().setCurrentImageIndex(1));
  expect(result.current).toEqual([image.preview, true]);
  await act(() => editor().setIsGenerating(true));
  expect(result.current).toEqual([image.preview, false]);
  await act(() => editor().clearCurrentMaterial());
  expect(result.current).toEqual([null, false]);
});
