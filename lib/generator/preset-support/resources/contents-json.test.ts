import { expect, it } from 'vitest';
import { iosAppIconAssets } from './apple';
import {
  buildIosAppIconContentsJson,
  buildMacOSAppIconContentsJson,
  buildReactNativeIosAppIconContentsJson,
} from './contents-json';

const images = (text: string): unknown[] => JSON.parse(text).images;

it('lists one entry for each use of an image', () => {
  expect(images(buildIosAppIconContentsJson())).toHaveLength(18);
  expect(images(buildIosAppIconContentsJson(new Set(iosAppIconAssets.map(({ filename }) => filename))))).toHaveLength(
    18,
  );
  expect(images(buildReactNativeIosAppIconContentsJson())).toHaveLength(9);
  const mac = images(buildMacOSAppIconContentsJson());
  expect(mac).toHaveLength(10);
  expect(mac[9]).toEqual({ idiom: 'mac', size: '512x512', scale: '2x', filename: 'icon_512x512@2x.png' });
});

it('has the sizes in pixels that iPhone and iPad need', () => {
  const pixels = [20, 40, 60, 29, 58, 87, 40, 80, 120, 120, 180, 76, 152, 167, 1024];
  expect(iosAppIconAssets.map(({ width }) => width)).toEqual(pixels);
});

it('writes the text as Xcode does', () => {
  expect(buildIosAppIconContentsJson(new Set(['Icon-App-20x20@3x.png', 'other.png']))).toBe(`{
  "images": [
    {
      "idiom": "iphone",
      "size": "20x20",
      "scale": "3x",
      "filename": "Icon-App-20x20@3x.png"
    }
  ],
  "info": {
    "version": 1,
    "author": "xcode"
  }
}
`);
  expect(buildIosAppIconContentsJson(new Set())).toContain('"images": [],\n');
});
