// A day's work of an agent: it exports a logo to four projects, makes an icon set, and lists a large library.
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import type { McpToolResult } from '@/desktop/shared/mcp';
import { type Service, startService } from '@/service';
import { connectAgent } from './agent';
import { endApps, eventually } from './app';
import { startSignedIn } from './signed-in';

const folder = mkdtempSync(join(tmpdir(), 'glimbra-agent-road-'));
let service: Service;
afterEach(async () => {
  await endApps();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

const LIBRARY_SIZE = 500;

/** The files that make a folder a project, and a file that an export creates there. */
const PROJECTS = {
  tauri: { files: ['src-tauri/tauri.conf.json'], icon: 'src-tauri/icons/icon.ico' },
  ios: {
    files: ['Kite.xcodeproj/project.pbxproj', 'Kite/Images.xcassets/Contents.json'],
    icon: 'Kite/Images.xcassets/AppIcon.appiconset/Contents.json',
  },
  flutter: {
    files: ['pubspec.yaml', 'android/app/src/main/AndroidManifest.xml'],
    icon: 'android/app/src/main/res/mipmap-mdpi/ic_launcher.png',
  },
  ionic: {
    files: ['ionic.config.json', 'android/app/src/main/AndroidManifest.xml'],
    icon: 'android/app/src/main/res/mipmap-mdpi/ic_launcher.png',
  },
} as const;

const containsImage = ({ content, structuredContent }: McpToolResult) =>
  content.some(({ type }) => type === 'image') || JSON.stringify(structuredContent).includes('"base64"');

test('an agent exports to four projects, makes an icon set and lists 500 images', { timeout: 400_000 }, async () => {
  service = await startService();
  const { app } = await startSignedIn(service);
  const sizes: [string, number][] = [];
  const { use } = await connectAgent(app, (tool, result) => {
    if (!containsImage(result)) sizes.push([tool, Buffer.byteLength(JSON.stringify(result))]);
  });
  const draw = async (name: string, index: number) => {
    const path = join(folder, `${name}.png`);
    const background = { r: index % 256, g: index >> 8, b: 99, alpha: 1 };
    await sharp({ create: { width: 32, height: 32, channels: 4, background } }).toFile(path);
    return path;
  };
  for (let index = 0; index < LIBRARY_SIZE; index++) {
    await use('material_import', { path: await draw(`A picture of somebody's holidays ${index}`, index) });
  }

  const { material } = await use<{ material: { id: string } }>('material_import', { path: await draw('Logo', 9999) });
  await use('material_select', { id: material.id });
  for (const [preset, { files, icon }] of Object.entries(PROJECTS)) {
    const project = join(folder, preset);
    for (const file of files) {
      mkdirSync(dirname(join(project, file)), { recursive: true });
      writeFileSync(join(project, file), file.endsWith('.yaml') ? 'flutter:\n' : '{}');
    }
    await use('export_icon_pack', { outputDirectory: project, selectedPresets: [preset] });
    expect([preset, existsSync(join(project, icon))]).toEqual([preset, true]);
  }

  const icons = Array.from({ length: 20 }, (_, index) => `icon ${index}`);
  const setOptions = { name: 'Weather', icons, style: 'outline', prompt: 'Simple' };
  const { totalCredits } = await use<{ totalCredits: number }>('iconset_generate', setOptions);
  const order = { action: 'generate', maxCredits: totalCredits, requestId: 'weather-1' };
  await use('iconset_generate', { ...setOptions, ...order });
  type Sets = { collections: { name?: string; materialId: string }[] };
  const readSets = () => use<Sets>('iconset_list');
  const materialId = await eventually('the set is there', async () => {
    const { running } = await use<{ running?: boolean }>('iconset_generation_status');
    const { collections } = await readSets();
    const set = collections.find((collection) => JSON.stringify(collection).includes('Weather'));
    return !running && set?.materialId;
  });
  await use('iconset_inspect', { materialId });
  const outputPath = join(folder, 'weather.zip');
  await use('iconset_export', { materialId, outputPath });
  expect(existsSync(outputPath)).toBe(true);

  const found = new Set<string>();
  for (let left = 1; left > 0; ) {
    type Page = { materials: { id: string }[]; left?: number };
    const page = await use<Page>('material_list', { offset: found.size });
    for (const { id } of page.materials) found.add(id);
    left = page.left ?? 0;
  }
  expect(found.size).toBeGreaterThan(LIBRARY_SIZE);
  for (const tool of ['desktop_status', 'style_get_state', 'history_list', 'ai_list_models']) await use(tool);
  expect(sizes.filter(([, size]) => size > 300_000)).toEqual([]);
});
