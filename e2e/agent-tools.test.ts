// An agent makes the icons of a project, using only the discovery file and the tools' descriptions.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { afterAll, afterEach, expect, test } from 'vitest';
import { LONG_TIMEOUT } from '@/service/testing/test-service';
import { connectAgent } from './agent';
import { endApps, startApp } from './app';

const project = mkdtempSync(join(tmpdir(), 'glimbra-project-'));
const icons = join(project, 'src-tauri/icons');
afterEach(endApps);
afterAll(() => rmSync(project, { recursive: true, force: true }));

test('an agent exports icons to a project without a window, and then works alongside the user', {
  timeout: 180_000,
}, async () => {
  mkdirSync(icons, { recursive: true });
  writeFileSync(join(project, 'src-tauri/tauri.conf.json'), '{}');
  mkdirSync(join(project, 'Kite.xcodeproj'));
  mkdirSync(join(project, 'Kite/Images.xcassets'), { recursive: true });
  const logo = join(project, 'logo.png');
  const pixels = sharp({ create: { width: 96, height: 96, channels: 4, background: '#f97316' } });
  writeFileSync(logo, await pixels.png().toBuffer());

  const app = startApp({ args: ['--background'] });
  const { call } = await connectAgent(app);
  const { material } = (await call('material_import', { path: logo })).structuredContent as {
    material: { id: string };
  };
  await call('material_select', { id: material.id });
  await call('style_update', { processingOptions: { iconScale: 64 }, selectedPresets: ['tauri', 'ios'] });
  const preview = await call('preview_render', { size: 128 });
  const [image] = preview.content;
  expect(image?.type === 'image' && (await sharp(Buffer.from(image.data, 'base64')).metadata()).width).toBe(128);
  expect(await call('export_icon_pack', { outputDirectory: project })).toMatchObject({ isError: false });
  const iconSet = join(project, 'Kite/Images.xcassets/AppIcon.appiconset');
  expect([existsSync(join(icons, 'icon.ico')), existsSync(join(iconSet, 'Contents.json'))]).toEqual([true, true]);
  // In a folder that isn't the root of a project, the export names the presets that need one.
  const strayed = await call('export_icon_pack', { outputDirectory: icons, selectedPresets: ['tauri', 'web'] });
  expect(strayed.structuredContent).toMatchObject({ presetsWithoutProject: ['tauri'] });

  // This tool needs a page, so the host opens a hidden one.
  const svgPath = join(project, 'logo.svg');
  const traced = await call('vectorize_local', { outputPath: svgPath, importAsMaterial: true });
  expect(readFileSync(svgPath, 'utf8')).toContain('<svg');
  const { renderer } = traced.structuredContent as { renderer: { material: { id: string } } };
  expect((await call('style_get_state')).structuredContent).toMatchObject({
    editor: { currentSourceImageId: renderer.material.id },
  });

  // The user opens the window and finds the agent's work there. The agent's next change also appears.
  await startApp({ folder: app.folder }).exited;
  const readScale = async () => {
    const page = await app.page(); // the window's page replaces the hidden one
    return page.evaluate(async () => (await window.glimbra?.editor.getCurrentSnapshot())?.processingOptions.iconScale);
  };
  await expect.poll(readScale, LONG_TIMEOUT).toBe(64);
  await call('style_update', { processingOptions: { iconScale: 42 } });
  await wait(500);
  await expect.poll(readScale, LONG_TIMEOUT).toBe(42);
});
