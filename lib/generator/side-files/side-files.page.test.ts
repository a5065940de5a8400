/*
 * Checks which files accompany the icons of a preset, and reads single pixels of the rendered
 * layers to verify their geometry. The tests pass a made-up pack to `generatePresetExtraFiles`, in
 * which each icon contains just its own name as text. Layers are rendered from a small SVG, so the
 * tests need browser features such as OffscreenCanvas.
 */
import { expect, it } from 'vitest';
import { getPreset } from '../presets';
import {
  type BackgroundLayer,
  createDefaultBackgroundLayer,
  createDefaultProcessingOptions,
  type ProcessingOptions,
} from '../processing-options';
import { generatePresetExtraFiles, type IconPackEntry } from '.';

/**
 * The circle touches all sides of its box, so its edges in a layer follow from the icon's size
 * alone. Encoding is needed because the `#` of the colour would otherwise start a URL fragment.
 */
const CIRCLE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><circle cx="32" cy="32" r="32" fill="#e06"/></svg>',
)}`;

async function createFiles(
  presetName: string,
  options: Partial<ProcessingOptions> = {},
  appName?: string,
  sourceImageDataUrl = CIRCLE,
) {
  // The name as content lets a test recognise from which icon a file was copied. An unknown preset
  // gives an empty pack.
  const icons = (getPreset(presetName)?.sizes ?? []).map(
    ({ name, width, preferredFormat = 'png', bundleOnly = false }): IconPackEntry => ({
      name,
      size: `${width}x${width}`,
      blob: new Blob([name]),
      preset: presetName,
      scale: 1,
      format: preferredFormat,
      bundleOnly,
    }),
  );
  // Options replace whole properties of the defaults, so a test that changes part of `shadow` has
  // to spread the default shadow itself.
  const files = await generatePresetExtraFiles({
    presetName,
    icons,
    sourceImageDataUrl,
    processingOptions: { ...createDefaultProcessingOptions(), ...options },
    pathOptions: appName ? { reactNativeIosAppName: appName } : {},
  });
  // A Map keeps the order of insertion, so its keys also show the order in which the files were
  // created.
  return new Map(files.map(({ name, blob }) => [name, blob]));
}

/**
 * Shifts the image so that the wanted pixel lands on a canvas of one pixel, and returns its red,
 * green, blue and alpha. A missing file becomes an empty blob, which can't be decoded, so the test
 * fails.
 */
async function readPixel(image: Blob | undefined, x: number, y: number): Promise<number[]> {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  context?.drawImage(await createImageBitmap(image ?? new Blob()), -x, -y);
  return [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
}

/**
 * The order counts because the lists are compared exactly: round icons by density, then layers,
 * then XML.
 */
const androidFiles = (base: string, densities: string[], extension = 'png') => [
  ...densities.map((density) => `${base}/mipmap-${density}/ic_launcher_round.${extension}`),
  ...['foreground', 'background', 'monochrome'].map(
    (layer) => `${base}/drawable-nodpi/ic_launcher_${layer}.${extension}`,
  ),
  `${base}/mipmap-anydpi-v26/ic_launcher.xml`,
  `${base}/mipmap-anydpi-v26/ic_launcher_round.xml`,
];
/**
 * The lowest density comes first, so that `slice(1)` can leave out ldpi for React Native.
 */
const densities = ['ldpi', 'mdpi', 'hdpi', 'xhdpi', 'xxhdpi', 'xxxhdpi'];

it.each([
  ['web', []],
  ['android', androidFiles('android/app/src/main/res', densities)],
  [
    'flutter',
    [
      ...androidFiles('android/app/src/main/res', densities),
      'ios/Runner/Assets.xcassets/AppIcon.appiconset/Contents.json',
      'macos/Runner/Assets.xcassets/AppIcon.appiconset/Contents.json',
      'linux/share/applications/app_icon.desktop',
    ],
  ],
  [
    'react-native',
    [
      ...androidFiles('android/app/src/main/res', densities.slice(1)),
      'ios/__APP_NAME__/Images.xcassets/AppIcon.appiconset/Contents.json',
    ],
  ],
  [
    'kotlin-compose',
    [
      ...androidFiles('androidApp/src/androidMain/res', densities, 'webp'),
      'iosApp/iosApp/Assets.xcassets/AppIcon.appiconset/Contents.json',
    ],
  ],
  ['unreal', [...androidFiles('Build/Android/res', densities), 'Build/IOS/Resources/Graphics/GlimBra-Assignments.txt']],
])('creates the files that accompany %s icons', async (preset, names) => {
  const files = await createFiles(preset);
  expect([...files.keys()]).toEqual(names);
});

it('splits an icon into layers for Android, whose launchers show the middle two thirds', async () => {
  const { shadow, liquidGlass } = createDefaultProcessingOptions();
  // A sharp, opaque shadow with a large offset would be easy to see below the icon if it got into
  // a layer.
  const files = await createFiles('android', {
    iconScale: 50,
    shadow: { ...shadow, enabled: true, offsetY: 100, blur: 0, opacity: 100 },
    liquidGlass: { ...liquidGlass, enabled: true },
  });
  const layer = (name: string) => files.get(`android/app/src/main/res/drawable-nodpi/ic_launcher_${name}.png`);
  // The point 216, 216 is the centre of a 432-pixel layer.
  expect(await readPixel(layer('background'), 216, 216)).toEqual([255, 255, 255, 255]);
  expect(await readPixel(layer('monochrome'), 216, 216)).toEqual([0, 0, 0, 255]);
  const [red = 0, green = 0, , alpha] = await readPixel(layer('foreground'), 216, 216);
  // The source colour #e06 is 238, 0, 102. Ranges leave room for changes by the glass effect.
  expect([red > 150, green < 100, alpha]).toEqual([true, true, 255]);
  // The icon covers half of 288 pixels, with neither shadow nor background around it.
  for (const name of ['foreground', 'monochrome']) {
    // Half of 288 is 144, so the icon reaches from 216 − 72 = 144 to 216 + 72 = 288. The points
    // 142 and 291 lie just outside, 147 and 285 just inside, and 350 lies further down, where the
    // shadow would fall.
    const alphas = [142, 147, 285, 291, 350].map(async (y) => (await readPixel(layer(name), 216, y))[3]);
    expect(await Promise.all(alphas)).toEqual([0, 255, 255, 0, 0]);
  }
  const icon = files.get('android/app/src/main/res/mipmap-mdpi/ic_launcher_round.png');
  // The text is the name of the square icon, which proves that the round one is a copy of it.
  expect(await icon?.text()).toBe('android/app/src/main/res/mipmap-mdpi/ic_launcher.png');
});

it.each<[string, background: string, motifColor: string, alphas: readonly number[]]>([
  ['the motif on a tile', '<rect width="64" height="64" fill="#06c"/>', '#fff', [0, 0, 255]],
  ['the motif on a tile with round corners', '<rect width="64" height="64" rx="14" fill="#06c"/>', '#fff', [0, 0, 255]],
  [
    'the motif on a tile with a strong gradient',
    '<linearGradient id="g" x2="1" y2="1"><stop stop-color="#73e"/><stop offset="1" stop-color="#f90"/></linearGradient><rect width="64" height="64" fill="url(#g)"/>',
    '#fff',
    [0, 0, 255],
  ],
  ['a whole tile without a motif', '<rect width="64" height="64" fill="#06c"/>', '#06c', [255, 255, 255]],
  ['the outline of any other image', '<circle cx="32" cy="32" r="32" fill="#06c"/>', '#fff', [0, 255, 255]],
])('turns %s into the monochrome launcher icon', async (_, background, motifColor, alphas) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64">${background}<circle cx="32" cy="32" r="12" fill="${motifColor}"/></svg>`;
  // The visible part of 1024 pixels is 682, and 90 % of it is about 614, or 307 on each side of
  // the centre at 512.
  const files = await createFiles('expo', { iconScale: 90 }, '', `data:image/svg+xml,${encodeURIComponent(svg)}`);
  const silhouette = files.get('assets/images/adaptive-icon-monochrome.png');
  // The tile reaches from 205 to 819.
  const points = [
    [210, 210],
    [512, 230],
    [512, 512],
  ] as const;
  // The points are a corner of the tile, a spot below its top edge, and the centre. The corner
  // lies outside a circle of the tile's width, and only the centre lies in the motif, whose radius
  // is 12/64 × 614 ≈ 115. So 0, 0, 255 means the motif alone, and 0, 255, 255 the whole disc.
  const found = points.map(async ([x, y]) => (await readPixel(silhouette, x, y))[3]);
  expect(await Promise.all(found)).toEqual(alphas);
});

it('fills the background with the lowest visible layer, and keeps the layers above it visible', async () => {
  const layer = createDefaultBackgroundLayer('added');
  const files = await createFiles('unity', {
    backgroundLayers: [
      createDefaultBackgroundLayer(),
      { ...layer, color: '#0000FFFF', shape: 'circle', margin: 10, rotation: 20, offset: { x: 5, y: 5 } },
      { ...layer, color: '#FF0000FF', margin: 25 },
    ],
  });
  const background = files.get('Assets/GlimBra/Icons/Android/Adaptive/background.png');
  // A margin of 25 % of 288 is 72 pixels, added to the 72 outside the visible part, so red reaches
  // from 144 to 288. Blue at 0 and 431 shows that the circle fills the file despite its own shape,
  // margin and offset.
  const colors = [0, 142, 146, 286, 290, 431].map(async (x) => {
    const [red, , blue] = await readPixel(background, x, 216);
    return red ? 'red' : blue && 'blue';
  });
  expect(await Promise.all(colors)).toEqual(['blue', 'blue', 'red', 'red', 'blue', 'blue']);
});

it('clips the icon to the layers above the lowest one', async () => {
  const layer = { ...createDefaultBackgroundLayer('added'), color: '#0000FFFF' };
  const files = await createFiles('expo', {
    iconScale: 200,
    backgroundLayers: [
      { ...layer, shape: 'circle', margin: 10 },
      { ...layer, margin: 25 },
    ],
  });
  // The upper layer starts at 171 + 25 % of 682 ≈ 341, between the two points. The circle starts
  // at about 239, so transparency at 335 shows that the upper layer clips the icon, and not the
  // lowest one.
  const alphas = [335, 345].map(
    async (x) => (await readPixel(files.get('assets/images/adaptive-icon.png'), x, 512))[3],
  );
  expect(await Promise.all(alphas)).toEqual([0, 255]);
});

it.each<[string, Partial<BackgroundLayer>, isWhole: boolean]>([
  ['extends a layer that fills the whole icon', {}, true],
  ['extends a layer with the same outline as the lowest one', { shape: 'rounded', borderRadius: 30, margin: 5 }, true],
  [
    'does not extend a layer with rounder corners than the lowest one',
    { shape: 'rounded', borderRadius: 40, margin: 5 },
    false,
  ],
  ['does not extend a rotated layer', { rotation: 45 }, false],
])('%s to the edges of the Android background', async (_, place, isWhole) => {
  const layer = createDefaultBackgroundLayer('added');
  const files = await createFiles('expo', {
    backgroundLayers: [
      createDefaultBackgroundLayer(),
      { ...layer, color: '#0000FFFF', shape: 'rounded', borderRadius: 30, margin: 5 },
      { ...layer, color: '#FF0000FF', ...place },
    ],
  });
  const background = files.get('assets/images/adaptive-icon-background.png');
  // The first point is in the corner, far outside the visible part that starts at 171, so it is
  // red only if the top layer was extended. The centre is red in either case.
  expect([await readPixel(background, 2, 2), await readPixel(background, 512, 512)]).toEqual([
    isWhole ? [255, 0, 0, 255] : [0, 0, 255, 255],
    [255, 0, 0, 255],
  ]);
});

it('puts the app name into the path of a React Native icon set', async () => {
  // The spaces around the name must not get into the path.
  const contents = (await createFiles('react-native', {}, ' Shop ')).get(
    'ios/Shop/Images.xcassets/AppIcon.appiconset/Contents.json',
  );
  // Icons keep the path with `__APP_NAME__`, so filling in the name must not empty the list of
  // images. If the file is missing, parsing the empty text throws.
  expect(JSON.parse((await contents?.text()) ?? '').images).toHaveLength(9);
});

it('embeds the PNG of the Godot preset in `icon.svg`', async () => {
  const svg = await (await createFiles('godot')).get('icon.svg')?.text();
  // The encoded text is the content of the pack's icon, so this also proves that the icon wasn't
  // rendered again.
  expect(svg).toContain(`;base64,${btoa('icon.png')}" width="512" height="512" />\n</svg>\n`);
});
