import { expect, it } from 'vitest';
import {
  applyMacOSDockOpticalInset,
  finalizeExportedIconBlobForPreset,
  getMacOSDockOpticalInsetScale,
  postProcessGeneratedIconForPreset,
  postProcessIcnsBundleIconForPreset,
} from '.';

/** A red square of the given side, centred on a transparent one. */
async function drawSquare(side: number, size = 1000): Promise<Blob> {
  const canvas = new OffscreenCanvas(size, size);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no context');
  context.fillStyle = '#f00';
  context.fillRect((size - side) / 2, (size - side) / 2, side, side);
  return canvas.convertToBlob();
}

it.each([
  [0, 1],
  [500, 1],
  [876, 1],
  [880, 0.875 / 0.88],
  [1000, 0.875],
])('scales a square that spans %i thousandths of the icon by %d for the dock', async (side, scale) => {
  const blob = await drawSquare(side);
  expect(await getMacOSDockOpticalInsetScale(blob, 1000)).toBeCloseTo(scale, 10);
  const inset = await applyMacOSDockOpticalInset(blob, 1000, 'png');
  expect(inset === blob).toBe(scale === 1);
  expect(await getMacOSDockOpticalInsetScale(inset, 1000)).toBe(1);
});

it('measures an image at the requested size', async () => {
  expect(await getMacOSDockOpticalInsetScale(await drawSquare(1000), 100)).toBe(0.875);
  const inset = await applyMacOSDockOpticalInset(await drawSquare(1000), 100, 'webp');
  expect(inset.type).toBe('image/webp');
  expect((await createImageBitmap(inset)).width).toBe(100);
});

it('insets what the dock shows: macOS icons, and the ICNS contents of full-bleed platforms', async () => {
  const blob = await drawSquare(64, 64);
  const icon = { name: 'icon.png', width: 64, height: 64, blob, format: 'png' as const, preset: '' };
  const macIcon = { ...icon, name: 'macos/Runner/Assets.xcassets/AppIcon.appiconset/icon_32x32@2x.png' };
  expect(await postProcessGeneratedIconForPreset('macos', icon)).not.toBe(blob);
  expect(await postProcessGeneratedIconForPreset('macos', { ...icon, width: 80 })).toBe(blob);
  expect(await postProcessGeneratedIconForPreset('flutter', icon)).toBe(blob);
  expect(await postProcessGeneratedIconForPreset('flutter', macIcon)).not.toBe(blob);
  expect(await postProcessGeneratedIconForPreset('tauri', icon)).toBe(blob);
  expect(await postProcessIcnsBundleIconForPreset('tauri', icon)).not.toBe(icon);
  expect(await postProcessIcnsBundleIconForPreset('macos', icon)).toBe(icon);
});

it('reports an image that cannot be read, or exports it unchanged', async () => {
  const broken = new Blob(['no image'], { type: 'image/png' });
  await expect(applyMacOSDockOpticalInset(broken, 64, 'png')).rejects.toThrow(
    'Failed to load generated icon for macOS post-processing',
  );
  expect(await finalizeExportedIconBlobForPreset('expo', 'assets/images/icon.png', broken)).toBe(broken);
});
