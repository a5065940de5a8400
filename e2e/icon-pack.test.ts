// Checks every file of a complete icon pack with other programs.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPage } from '../scripts/bench/page';

const folder = mkdtempSync(join(tmpdir(), 'icon-pack-'));
let files: string[] = [];

/** Runs a program with the files as its last arguments. Any complaint of the program fails the test. */
function run(program: string, args: readonly string[], paths: readonly string[] = []): string {
  const { status, stdout, stderr } = spawnSync(program, [...args, ...paths], { cwd: folder, encoding: 'utf8' });
  // `icns2png` skips icon types that are newer than itself.
  const complaints = stderr.split('\n').filter((line) => line && !line.includes('Unable to parse icon type'));
  expect({ status, complaints }).toEqual({ status: 0, complaints: [] });
  return stdout;
}

const ending = (extension: string) => files.filter((file) => file.endsWith(extension));

beforeAll(async () => {
  const page = await openPage('e2e/icon-pack.page.ts');
  const archive = await page.run<string>('packAllPresets').finally(() => page.close());
  writeFileSync(join(folder, 'pack.zip'), Buffer.from(archive, 'base64'));
  run('python3', ['-m', 'zipfile', '--test', 'pack.zip']);
  run('python3', ['-m', 'zipfile', '--extract', 'pack.zip', '.']);
  files = run('find', ['.', '-type', 'f', '-not', '-name', 'pack.zip']).trim().split('\n');
});
afterAll(() => rmSync(folder, { recursive: true }));

it.each([
  ['.ico', 'icotool', ['--list'], 10],
  ['.icns', 'icns2png', ['--list'], 7],
  ['.webp', 'webpinfo', ['-quiet'], 15],
  ['.xml', 'xmllint', ['--noout'], 8],
  ['.svg', 'xmllint', ['--noout'], 1],
  ['.json', 'python3', ['-c', 'import json, sys; [json.load(open(path)) for path in sys.argv[1:]]'], 8],
])('writes %s files that %s reads', (extension, program, args, count) => {
  const found = ending(extension);
  expect(found).toHaveLength(count);
  run(program, args, found);
});

it('writes PNG files that libvips reads, in the colour format that each platform accepts', async () => {
  const images = await Promise.all(
    ending('.png').map(async (file) => ({
      file,
      ...(await sharp(join(folder, file)).stats()),
      ...(await sharp(join(folder, file)).metadata()),
    })),
  );
  expect(images).toHaveLength(287);
  // iOS refuses icons with an alpha channel; macOS icons have a transparent frame.
  const apple = images.filter(({ file }) => file.includes('.appiconset/'));
  expect(apple).toHaveLength(104);
  expect(apple.filter(({ hasAlpha }) => hasAlpha).every(({ file }) => /\/icon_[^/]+$/.test(file))).toBe(true);
  expect(apple.filter(({ hasAlpha }) => hasAlpha)).toHaveLength(20);
  const tauri = images.filter(({ file }) => file.includes('/src-tauri/'));
  expect(tauri.map(({ channels, isPalette }) => [channels, isPalette])).toEqual(tauri.map(() => [4, false]));
  expect(files).toContain('./ios/Größe/Images.xcassets/AppIcon.appiconset/Contents.json');
});
