import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { en } from '@/i18n/dictionaries/en';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import type { PartialProcessingOptions, ProcessingOptions } from '@/lib/generator/processing-options';
import { useEditorStore } from '@/stores/editor';
import { StyleEditor, type StyleEditorProps } from './StyleEditor';

/** Renders the panel, connected to the editor store. */
async function show(start: PartialProcessingOptions = {}, props: Partial<StyleEditorProps> = {}, t = en) {
  useEditorStore.getState().resetEditor();
  useEditorStore.getState().setProcessingOptions(start);
  const reports: ProcessingOptions[] = [];
  function Wired() {
    const options = useEditorStore((state) => state.processingOptions);
    const [layer, setLayer] = useState<string | null>('default');
    return (
      <div className="h-dvh">
        <StyleEditor
          processingOptions={options}
          onChange={(next) => {
            reports.push(next);
            useEditorStore.getState().setProcessingOptions(next);
          }}
          selectedBackgroundLayerId={layer}
          onSelectedBackgroundLayerChange={setLayer}
          {...props}
        />
      </div>
    );
  }
  const screen = await render(
    <TestLanguage t={t}>
      <Wired />
    </TestLanguage>,
  );
  return {
    screen,
    reports,
    options: () => useEditorStore.getState().processingOptions,
    field: (name: string) => screen.getByRole('spinbutton', { name }).first(),
    slider: (name: string) => screen.getByRole('slider', { name }).first(),
    choose: (name: string) => screen.getByRole('radio', { name }).first().click(),
  };
}

test.each<[string, string, Partial<ProcessingOptions>, string | undefined]>([
  ['Scale', '250', { iconScale: 250 }, '200'],
  ['Scale', '-20', { iconScale: -20 }, '0'],
  ['Rotation', '720', { iconRotation: 720 }, '360'],
  ['Rotation', 'abc', { iconRotation: 0 }, '0'],
  ['Brightness', '999', { iconAdjustments: { brightness: 200, contrast: 100, saturation: 100, opacity: 100 } }, '200'],
  ['Position Offset X', '150', { iconOffset: { x: 100, y: 0 } }, undefined],
])('the field "%s" converts the typed text "%s" to a valid value', async (name, text, expected, knob) => {
  const { field, slider, options, reports } = await show({ iconRotation: 5 });
  await field(name).fill(text);
  expect(options()).toMatchObject(expected);
  expect(reports).toHaveLength(1);
  if (knob) await expect.element(slider(name)).toHaveAttribute('aria-valuenow', knob);
});

test('an adjustment keeps its value while its field has no number', async () => {
  const { field, reports } = await show({ iconAdjustments: { contrast: 80 } });
  await field('Contrast').fill('');
  await field('Contrast').fill('x');
  await userEvent.tab();
  await expect.element(field('Contrast')).toHaveValue('80');
  expect(reports).toEqual([]);
});

test('an icon that is made rounded again gets its previous radius back', async () => {
  const { choose, options } = await show({ iconShape: 'rounded', iconBorderRadius: 35 });
  await choose('Circle');
  expect(options()).toMatchObject({ iconShape: 'circle', iconBorderRadius: 0 });
  await choose('Circle');
  await choose('Rounded');
  expect(options()).toMatchObject({ iconShape: 'rounded', iconBorderRadius: 35 });
});

test('a card stays closed when its effect is switched on, and opens with a click on its header', async () => {
  const { screen, options, choose, slider } = await show();
  await screen.getByText('Enable Shadow').click();
  expect(options().shadow.enabled).toBe(true);
  await expect.element(slider('Blur Radius')).not.toBeInTheDocument();
  await screen.getByRole('button', { name: 'Enable Shadow' }).click();
  await expect.element(slider('Blur Radius')).toBeVisible();
  await choose('Long Shadow');
  await expect.element(slider('Blur Radius')).not.toBeInTheDocument();
  await slider('Length').element().focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(options().shadow).toMatchObject({ enabled: true, type: 'long', length: 51, blur: 10 });
});

test('the panel can be moved to the other side if there is a callback for it', async () => {
  const { screen } = await show();
  await expect.element(screen.getByRole('button', { name: /^Move to/ })).not.toBeInTheDocument();
  await screen.unmount();
  const onPositionChange = vi.fn();
  const left = await show({}, { position: 'left', onPositionChange });
  await left.screen.getByRole('button', { name: 'Move to right' }).click();
  expect(onPositionChange.mock.calls).toEqual([['right']]);
});

test('sections do not re-render while a slider of another section moves', async () => {
  const rendered = new Set<string | symbol>();
  const watch = <Texts extends object>(texts: Texts) =>
    new Proxy(texts, { get: (target, name) => rendered.add(name) && Reflect.get(target, name) });
  // Each section reads its heading when it renders, and the layer panel also reads texts of its own.
  const { styleEditor, backgroundEditor } = en.iconGenerator;
  const iconGenerator = {
    ...en.iconGenerator,
    styleEditor: { ...styleEditor, sections: watch(styleEditor.sections) },
    backgroundEditor: watch(backgroundEditor),
  };
  const { slider, options } = await show({ shadow: { enabled: true } }, {}, { ...en, iconGenerator });
  expect([...rendered]).toEqual(expect.arrayContaining(['iconProperties', 'layers']));
  rendered.clear();
  slider('Blur Radius').element().focus();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(options().shadow.blur).toBe(12);
  // `backgroundLayers` is the heading that the panel itself reads.
  expect([...rendered].sort()).toEqual(['backgroundLayers', 'shadowEffects']);
});
