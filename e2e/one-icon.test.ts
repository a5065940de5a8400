// The user and an agent change the same icon at the same time.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { unzipSync } from 'fflate';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { LONG_TIMEOUT } from '@/service/testing/test-service';
import { connectAgent } from './agent';
import { endApps, startApp } from './app';
import { dropFile, enterAsGuest } from './user';

const folder = mkdtempSync(join(tmpdir(), 'glimbra-one-icon-'));
const DURATION_MS = 5000;
afterEach(async () => {
  await endApps();
  rmSync(folder, { recursive: true, force: true });
});

interface ToolData {
  readonly editor: DesktopEditorSnapshot;
  readonly presets: readonly string[];
}

const randomBelow = (limit: number) => Math.floor(Math.random() * limit);

const PLATFORMS = { ios: 'iOS', android: 'Android', web: 'Web' } as const;

test("the user's and agent's changes are kept, and window, host and export agree", { timeout: 180_000 }, async () => {
  const logo = join(folder, 'Kite.png');
  await sharp({ create: { width: 96, height: 96, channels: 4, background: '#f97316' } }).toFile(logo);
  const app = startApp();
  const page = await app.page();
  await enterAsGuest(page);
  await dropFile(page, logo);
  const slider = (name: string) => page.getByRole('slider', { name }).first();
  const platform = (label: string) => page.getByRole('button', { name: new RegExp(`^${label} \\d+ sizes`) });
  await slider('Scale').waitFor();
  const agentClient = await connectAgent(app);
  const call = agentClient.use<ToolData>;
  await expect
    .poll(async () => (await call('style_get_state')).editor?.currentSourceImageId, LONG_TIMEOUT)
    .toBeTruthy();

  const end = Date.now() + DURATION_MS;
  const chosen = new Set<string>();
  let brightness = 100;
  const actAsUser = async () => {
    while (Date.now() < end) {
      const [name, label] = Object.entries(PLATFORMS)[randomBelow(3)] ?? ['ios', 'iOS'];
      await platform(label).click();
      if (!chosen.delete(name)) chosen.add(name);
      await slider('Brightness').press('ArrowLeft');
      brightness--;
      await slider('Scale').press('ArrowLeft'); // the agent also changes the scale
      await wait(randomBelow(250));
    }
  };
  const layers = ['default'];
  const sizes: Record<string, number> = {};
  let rotation = 0;
  const actAsAgent = async () => {
    while (Date.now() < end) {
      rotation = randomBelow(360);
      await call('style_update', { processingOptions: { iconRotation: rotation, iconScale: randomBelow(100) } });
      const id = `layer-of-agent-${layers.length}`;
      await call('style_layer_add', { layer: { id, color: '#11223380' } });
      layers.push(id);
      const name = `logo-${layers.length}.png`;
      sizes[name] = 16 + randomBelow(100);
      await call('style_update', {
        customSizes: {
          web: Object.entries(sizes).map(([fileName, side]) => ({ name: fileName, width: side, height: side })),
        },
      });
      await wait(randomBelow(250));
    }
  };
  await Promise.all([actAsUser(), actAsAgent()]);
  await wait(1000);

  const { editor } = await call('style_get_state');
  const { iconScale, iconRotation, iconAdjustments, backgroundLayers } = editor.processingOptions;
  expect({
    iconRotation,
    brightness: iconAdjustments.brightness,
    layers: backgroundLayers.map(({ id }) => id),
  }).toEqual({
    iconRotation: rotation,
    brightness,
    layers,
  });
  expect(editor.customSizes.web?.map(({ name }) => name)).toEqual(Object.keys(sizes));
  expect([...editor.selectedPresets].sort()).toEqual([...chosen].sort());

  const readNumber = async (name: string) => Number(await slider(name).getAttribute('aria-valuenow'));
  expect([await readNumber('Scale'), await readNumber('Brightness'), await readNumber('Rotation')]).toEqual([
    iconScale,
    brightness,
    rotation,
  ]);
  for (const [name, label] of Object.entries(PLATFORMS)) {
    expect([label, await platform(label).getAttribute('aria-pressed')]).toEqual([label, String(chosen.has(name))]);
  }
  if (!chosen.has('web')) await platform('Web').click();
  await wait(500);
  const outputPath = join(folder, 'icons.zip');
  const { presets } = await call('export_icon_pack', { outputPath });
  expect([...presets].sort()).toEqual([...chosen.add('web')].sort());
  const files = Object.keys(unzipSync(readFileSync(outputPath)));
  expect(files.filter((path) => path.includes('logo-'))).toHaveLength(Object.keys(sizes).length);

  // An image that the agent deletes also disappears from the window.
  await call('material_delete', { id: editor.currentSourceImageId });
  await page.getByText('No Preview Available').waitFor();
});
