// Shows the editor's preview and style panel with a large image, for the benchmark.
import { createElement as create, useMemo } from 'react';
import { createRoot } from 'react-dom/client';
import styles from '@/app/root.css?inline';
import { PreviewPanel } from '@/components/editor/preview/PreviewPanel';
import { StyleEditor } from '@/components/editor/style-editor/StyleEditor';
import { TooltipProvider } from '@/components/ui';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { getAllPresets, getPreset } from '@/lib/generator/presets';
import { useEditorStore } from '@/stores/editor';
import { paintImage, pause, runFrames, waitFor } from './frames.page';

function Editor({ image }: { readonly image: string }) {
  const editor = useEditorStore();
  const style = { processingOptions: editor.processingOptions, selectedBackgroundLayerId: 'default' };
  const { selectedPresets } = editor;
  const presets = useMemo(
    () => getAllPresets().filter(({ name }) => selectedPresets.includes(name)),
    [selectedPresets],
  );
  return create(
    'div',
    { style: { display: 'flex', height: '100vh' } },
    create(
      'div',
      { style: { flex: 1, minWidth: 0 } },
      create(PreviewPanel, {
        ...style,
        imagePreview: image,
        selectedPresets: presets,
        aiGeneratorHeight: 300,
        onProcessingOptionsChange: editor.setProcessingOptions,
      }),
    ),
    create(StyleEditor, {
      ...style,
      onChange: editor.setProcessingOptions,
      onSelectedBackgroundLayerChange: () => {},
      onPositionChange: () => {},
    }),
  );
}

/** Opens an image of `side` pixels. Resolves when it can be edited. */
export async function openEditor(side: number): Promise<void> {
  document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
  const root = document.body.appendChild(document.createElement('div'));
  const image = URL.createObjectURL(await paintImage(side));
  const editor = create(TooltipProvider, null, create(Editor, { image }));
  createRoot(root).render(create(TestLanguage, null, editor));
  await waitFor(() => findImages().some(({ complete, naturalWidth }) => complete && naturalWidth > 0));
  await pause(3000);
}

/** Frames per second while the page is idle, and while each frame changes the style. */
export async function countFrames(field: 'iconScale' | 'iconRotation', style: object) {
  const { setProcessingOptions } = useEditorStore.getState();
  setProcessingOptions({ ...useEditorStore.getState().processingOptions, ...style });
  await pause(1500);
  const still = await runFrames(() => {});
  const dragged = await runFrames((frame) => {
    const { processingOptions } = useEditorStore.getState();
    setProcessingOptions({ ...processingOptions, [field]: 60 + (frame % 60) });
  });
  return { still, dragged };
}

let lastScale = 70;

/** Milliseconds from a style change until all platform tiles show it, and the number of distinct images in them. */
export async function timeTiles(presets: readonly string[]) {
  useEditorStore.getState().setSelectedPresets(presets);
  document.querySelector<HTMLElement>('[aria-label="Render"]')?.click();
  const count = getAllPresets()
    .filter(({ name }) => presets.includes(name))
    .reduce((sum, { sizes }) => {
      return sum + Math.min(20, new Set(sizes.map(({ width, height }) => `${width}x${height}`)).size);
    }, 0);
  const areThere = () => {
    const images = findImages();
    return images.length === count && images.every(({ complete }) => complete);
  };
  await waitFor(areThere);
  const times: number[] = [];
  for (let run = 0; run < 5; run++) {
    const start = performance.now();
    // Each run needs a new style because a known one would be served from the cache.
    useEditorStore.getState().updateIconScale(++lastScale);
    await waitFor(() => findImages().length === 0);
    await waitFor(areThere);
    times.push(performance.now() - start);
  }
  return { time: times.sort((a, b) => a - b)[2] ?? 0, images: new Set(findImages().map(({ src }) => src)).size };
}

/** Milliseconds that the browser takes to scale and encode the same images one by one, without any style. */
export async function timeCanvases(preset: string): Promise<number> {
  const bitmap = await createImageBitmap(await paintImage(1024));
  const sizes = new Set(getPreset(preset)?.sizes.map(({ width }) => width));
  const start = performance.now();
  for (const side of sizes) {
    const canvas = new OffscreenCanvas(side, side);
    canvas.getContext('2d')?.drawImage(bitmap, 0, 0, side, side);
    await canvas.convertToBlob();
  }
  return performance.now() - start;
}

function findImages(): HTMLImageElement[] {
  return [...document.querySelectorAll('img')];
}
