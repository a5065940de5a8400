import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { getPreset } from '../presets';
import { convertToICNS, convertToICO, processBundledOutputs, selectICNSSizes, selectICOSizes } from '.';
import { pickIcnsIcons } from './icns';

vi.mock(import('../raster'), async () => {
  const { createRasterStub } = await import('../raster/testing/raster-stub');
  const decode = async (file: Blob) =>
    sharp(await file.arrayBuffer())
      .raw()
      .toBuffer();
  return {
    rasterFromBlob: async (file) => createRasterStub(file, async () => new Uint8ClampedArray(await decode(file))),
  };
});

const folder = mkdtempSync(join(tmpdir(), 'bundles-'));
const pngs = new Map<number, Blob>();

beforeAll(async () => {
  for (const size of [16, 20, 24, 28, 30, 32, 40, 48, 60, 64, 72, 128, 256, 512, 1024]) {
    const image = sharp({ create: { width: size, height: size, channels: 4, background: '#3080ff80' } });
    pngs.set(size, new Blob([new Uint8Array(await image.png().toBuffer())]));
  }
});
afterAll(() => rmSync(folder, { recursive: true }));

function icon(name: string, width: number, height = width) {
  return { name, width, height, blob: pngs.get(width) ?? new Blob([name]) };
}

function presetIcons(preset: string) {
  return (getPreset(preset)?.sizes ?? []).map(({ name, width }) => icon(name, width));
}

async function run(program: string, args: string[], file: Blob): Promise<string> {
  const path = join(folder, 'bundle');
  writeFileSync(path, new Uint8Array(await file.arrayBuffer()));
  return execFileSync(program, [...args, path], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
}

it('writes an ICO that icotool reads image by image', async () => {
  const { blob, filename } = await convertToICO(selectICOSizes(presetIcons('windows').reverse()), 'app');
  expect(filename).toBe('app.ico');
  const widths = [...(await run('icotool', ['--list'], blob)).matchAll(/--width=(\d+).*--bit-depth=32/g)];
  expect(widths.map(([, width]) => Number(width))).toEqual([16, 20, 24, 28, 30, 32, 40, 48, 60, 64, 72, 128, 256]);

  await run('icotool', ['--extract', '--index=13', `--output=${folder}/256.png`], blob);
  const { data } = await sharp(readFileSync(`${folder}/256.png`))
    .raw()
    .toBuffer({ resolveWithObject: true });
  expect([...data.subarray(0, 4)]).toEqual([0x30, 0x80, 0xff, 0x80]);
});

it("begins an ICO with the image from which the platform's tools make the window icon", async () => {
  const readWidths = async (preset: string) => {
    const icons = presetIcons(preset).map((image) => ({ ...image, preset }));
    const outputs = getPreset(preset)?.bundledOutputs?.filter(({ format }) => format === 'ico');
    const [ico] = await processBundledOutputs([], icons, outputs, preset);
    return [...(await run('icotool', ['--list'], ico?.blob ?? new Blob())).matchAll(/--width=(\d+)/g)].map(
      ([, width]) => Number(width),
    );
  };
  expect(await readWidths('tauri')).toEqual([32, 16, 24, 48, 64, 256]);
  expect(await readWidths('electron')).toEqual([16, 24, 32, 48, 64, 128, 256]);
});

it('prefers images made for the ICO, then the first image of each size', () => {
  const images = selectICOSizes([
    icon('favicon-16x16.png', 16),
    icon('icon_16x16.png', 16),
    icon('__bundle__/icon-16.png', 16),
    icon('other/icon-16.png', 16),
    icon('wide.png', 32, 16),
    icon('icon-1024.png', 1024),
    icon('b.png', 32),
    icon('a.png', 32),
  ]);
  expect(images.map(({ size }) => size)).toEqual([16, 32]);
  const names = [icon('x-icon-16.png', 16), icon('icon_a.png', 16), icon('icon-new.png', 16)];
  expect(selectICOSizes(names)[0]?.blob).toBe(names[1]?.blob);
});

it.each([
  ['macos', 'is32 il32 ic07 ic08 ic09 ic11 ic12 ic13 ic14 ic10'],
  ['electron', 'is32 il32 ic12 ic07 ic08 ic09 ic10'],
  ['tauri', 'is32 il32 ic07 ic08 ic09 ic11 ic12 ic13 ic14 ic10'],
  ['qt', 'is32 il32 ic07 ic08 ic09 ic11 ic12 ic13 ic14 ic10'],
])('writes an ICNS for %s that icns2png reads', async (preset, types) => {
  const { blob } = await convertToICNS(selectICNSSizes(presetIcons(preset)));
  const bytes = Buffer.from(await blob.arrayBuffer());
  expect(bytes.readUInt32BE(4)).toBe(bytes.length);
  const listing = await run('icns2png', ['--list'], blob);
  const found = [...listing.matchAll(/'(\w{4})'/g)].map(([, type]) => type);
  expect(found.sort()).toEqual(['s8mk', 'l8mk', ...types.split(' ')].sort());
  expect(pickIcnsIcons(presetIcons(preset))).toHaveLength(types.split(' ').length);
});

it('writes the smallest icons of an ICNS pixel by pixel', async () => {
  // Pixels with long runs, short runs and none.
  const pixels = Uint8Array.from({ length: 32 * 32 * 4 }, (_, index) =>
    index < 2000 ? 7 : index < 3000 ? index >> 3 : index * index,
  );
  const image = sharp(pixels, { raw: { width: 32, height: 32, channels: 4 } });
  const { blob } = await convertToICNS([
    { name: '', size: 32, blob: new Blob([new Uint8Array(await image.png().toBuffer())]) },
  ]);
  await run('icns2png', ['--extract', `--output=${folder}`], blob);
  const extracted = await sharp(`${folder}/bundle_32x32x32.png`).raw().toBuffer();
  expect([...extracted]).toEqual([...pixels]);
});

it('refuses an ICNS if no image has a matching type', async () => {
  const image = { ...icon('icon.png', 20), size: 20 };
  await expect(convertToICNS([image])).rejects.toThrow('No valid icons for ICNS conversion');
});

it('puts bundles before the icons in reverse order, even where images cannot be drawn', async () => {
  const icons = presetIcons('electron').map((image) => ({ ...image, preset: 'electron' }));
  const outputs = [
    { format: 'ico', filename: 'a/App.ICO', includeSizes: [16, 48, 1024] },
    { format: 'ico', filename: 'none.ico', includeSizes: [512] },
    { format: 'icns', filename: 'app' },
  ] as const;
  const files = await processBundledOutputs(icons.slice(0, 2), icons, outputs, 'electron');
  expect(files.map(({ name }) => name)).toEqual(['app.icns', 'a/App.ico', 'icon-16.png', 'icon-24.png']);
  expect(new Uint8Array((await files[1]?.blob.arrayBuffer()) ?? [])[4]).toBe(2);
});
