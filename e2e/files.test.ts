// Files and icons, from a page through the bridge to the disk, with the system's real dialogs.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ExportWorkerRequest } from '@/desktop/shared/export-worker';
import { answerDialog } from '@/desktop/shell/testing/screen';
import { getAllPresets } from '@/lib/generator/presets';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { endApps, startApp } from './app';

/**
 * The tests call the bridge from within the page and check what arrives on the disk, in a
 * temporary folder with a small Flutter project. They build on each other: the first imports an
 * image through the file dialog and keeps its address in `IMAGE`, the next two render from it, and
 * the last exports a whole icon pack into the project. The export fits the project: it replaces
 * the one icon file that exists and leaves out platforms the project doesn't have.
 */
const folder = mkdtempSync(join(tmpdir(), 'glimbra files '));
const project = join(folder, 'Kite');
const icon = join(project, 'ios/Runner/Assets.xcassets/AppIcon.appiconset/Contents.json');
let page: Page;

beforeAll(async () => {
  const image = sharp({ create: { width: 300, height: 200, channels: 3, background: '#0060c0' } });
  writeFileSync(join(folder, 'kite.png'), await image.png().toBuffer());
  mkdirSync(join(icon, '..'), { recursive: true });
  // Stands for an existing icon file, so the export has exactly one file to overwrite.
  writeFileSync(icon, 'old');
  // The dependency on the Flutter SDK marks the folder as a Flutter project. It has only an `ios`
  // folder, so that is the only platform folder the detection may allow.
  writeFileSync(join(project, 'pubspec.yaml'), 'dependencies:\n  flutter:\n    sdk: flutter\n');
  // Without D-Bus, there is no portal, and zenity shows the dialogs. The first one opens in the user's home.
  page = await startApp({ env: { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere', HOME: folder } }).page();
});
afterAll(async () => {
  await endApps();
  rmSync(folder, { recursive: true });
});

/** Renders in the hidden page. Bytes are transferred as numbers, because Playwright only passes on plain values. */
async function render(request: ExportWorkerRequest) {
  const { data, ...result } = await page.evaluate(async (workerRequest) => {
    if (!window.glimbra) throw new Error('The page has no host.');
    const { data, ...result } = await window.glimbra.exports.render(workerRequest);
    return { ...result, data: Array.from(data) };
  }, request);
  return { ...result, data: Uint8Array.from(data) };
}

/**
 * The address is empty until the first test fills it in, so the rendering tests can't run without
 * that one.
 */
const IMAGE = { processingOptions: createDefaultProcessingOptions(), sourceImageDataUrl: '' };

test('an image is imported through the file dialog and shown by the page', async () => {
  // The promise isn't awaited here, because it settles only after the dialog has been answered.
  const importing = page.evaluate(() => window.glimbra?.materials.importFiles());
  // These are key names, so the words are spread into letters and the dot is "period". In a GTK
  // dialog, Ctrl+L opens the field for a path, and the bare file name is enough because the dialog
  // starts in this folder.
  const typeName = ['ctrl+l', ...'kite', 'period', ...'png', 'Return'];
  const [material] = (await answerDialog('Open', importing, ...typeName)) ?? [];
  expect(material).toMatchObject({ displayName: 'kite', mimeType: 'image/png', kind: 'uploaded' });
  IMAGE.sourceImageDataUrl = material?.assetUrl ?? '';
  const width = await page.evaluate(async (id) => {
    const image = new Image();
    image.src = `/glimbra-local/material/${id}?thumb=1`;
    // Rejects if the image can't be loaded or decoded. The picture is 300 pixels wide, so the
    // thumbnail must keep the size of an image this small.
    await image.decode();
    return image.naturalWidth;
  }, material?.id);
  expect(width).toBe(300);
});

test.each(['preview', 'png'] as const)('the hidden page renders a %s', async (kind) => {
  const { data, mimeType } = await render({ ...IMAGE, kind, size: 128 });
  expect(mimeType).toBe('image/png');
  // The source is 300 by 200, but the result must be a square of the requested size.
  expect(await sharp(data).metadata()).toMatchObject({ format: 'png', width: 128, height: 128 });
});

test('an icon pack is exported into the project in the chosen folder', async () => {
  const choosing = page.evaluate(() =>
    window.glimbra?.files.chooseExportDirectory({ suggestedName: 'Kite', selectedPresets: ['flutter'] }),
  );
  // The dialog opens in the project: the last one ended in the folder above, and the suggested name is the project's.
  const choice = await answerDialog('Choose Export Folder', choosing, 'Return');
  expect(choice).toMatchObject({ path: project, filterContext: { detections: [{ allowedRootFolders: ['ios'] }] } });

  // All presets are passed, and the selection and the context of the chosen folder narrow them
  // down.
  const pack = await render({
    ...IMAGE,
    kind: 'icon-pack',
    presets: getAllPresets(),
    selectedPresets: ['flutter'],
    selectedSizes: {},
    customSizes: {},
    filterContext: choice?.filterContext,
  });
  // The pack is a zip archive in memory. Its files cross into the page as arrays of numbers, which
  // the page turns back into bytes for the bridge.
  const files = Object.entries(unzipSync(pack.data)).map(([relativePath, data]) => [relativePath, [...data]] as const);
  const exporting = page.evaluate(
    ({ files, outputDirectory, filtering }) =>
      window.glimbra?.files.exportFiles({
        files: files.map(([relativePath, data]) => ({ relativePath, data: Uint8Array.from(data) })),
        outputDirectory,
        filtering,
      }),
    { files, outputDirectory: project, filtering: pack.filtering ?? undefined },
  );
  // The export meets an existing file, and the system's dialog has to be confirmed before the
  // promise settles.
  const result = await answerDialog('', exporting, 'Return');
  expect(result).toMatchObject({ canceled: false, path: project, filesWritten: files.length, overwrittenFiles: 1 });
  expect(result?.skippedPlatformFolders.map(({ rootFolder }) => rootFolder)).toContain('android');
  // The complete listing shows that no folder for another platform was created and nothing else
  // was left behind.
  expect(readdirSync(project).sort()).toEqual(['ios', 'pubspec.yaml']);
  expect(JSON.parse(readFileSync(icon, 'utf8'))).toHaveProperty('images');
});
