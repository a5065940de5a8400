// Makes the icons of all platforms from one 1024-pixel image, and compares the time with that of `sharp`.
import sharp from 'sharp';
import { getAllPresets } from '@/lib/generator/presets';
import type { PackTime, PageTime } from './pack-time';
import { openPage } from './page';

/**
 * The source is an inline vector image of 1024 by 1024 units, so each run starts from identical
 * artwork with a gradient, a translucent circle and a solid path.
 */
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="1024">
<defs><linearGradient id="paint" x1="0" y1="0" x2="1" y2="1">
<stop offset="0" stop-color="#ff7a00"/><stop offset="1" stop-color="#7a00ff"/></linearGradient></defs>
<rect x="40" y="40" width="944" height="944" rx="220" fill="url(#paint)"/>
<circle cx="512" cy="512" r="260" fill="#fff" fill-opacity="0.85"/><path d="M400 380L700 512L400 644Z" fill="#222"/></svg>`;

export async function run(): Promise<void> {
  const png = await sharp(Buffer.from(SVG)).png().toBuffer();
  const source = `data:image/png;base64,${png.toString('base64')}`;

  // Each measurement opens a page of its own and closes it before the next one begins, so that
  // caches and workers from one don't speed up or slow down another.
  const iconPage = await openPage('scripts/bench/pack.page.ts');
  const icon = await iconPage.run<number>('makeIcon', source, 180);
  await iconPage.close();
  const photoPage = await openPage('scripts/bench/pack.page.ts');
  // The photo is made while the arguments are evaluated, before the page function starts, so its
  // creation isn't part of the result.
  const photo = await photoPage.run<number>('makeIconOfPhoto', await makePhoto());
  await photoPage.close();
  const packPage = await openPage('scripts/bench/pack.page.ts');
  const pack = await packPage.run<PackTime>('makePack', source);
  // This has to come before the page closes, because the peak is read from renderer processes that
  // are still running.
  const memory = await packPage.measurePeakMemory();
  await packPage.close();
  const glassPage = await openPage('scripts/bench/pack.page.ts');
  const glass = await glassPage.run<PageTime>('exportGlass', source);
  await glassPage.close();
  const reference = await timeSharp(png);

  // Below 1 the pack is faster than sharp: 500 ms against 2000 ms gives 0.25.
  const share = (pack.milliseconds / reference.milliseconds).toFixed(2);
  console.log(`  one 180-pixel icon, cold    ${icon.toFixed(0)} ms`);
  console.log(`  12-megapixel photo to its first icon ${photo.toFixed(0)} ms (goal 1500)`);
  console.log(`  25 presets, whole pack     ${describe(pack)}, ${memory ?? '?'} MB of memory at the peak`);
  console.log(`  their 379 images in sharp   ${describe(reference)}`);
  console.log(`  export with glass at 3x, longest pause of the page ${describePause(glass)}`);
  console.log(`  share of sharp's time       ${share} (goal 0.25, at most 0.5)`);
}

/** A 12-megapixel photo with noise, as from a camera. */
async function makePhoto(): Promise<string> {
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
  const photo = await sharp({ create: { width: 4000, height: 3000, channels: 3, noise, background: 'grey' } })
    .jpeg({ quality: 85 })
    .toBuffer();
  return `data:image/jpeg;base64,${photo.toString('base64')}`;
}

/**
 * Resizes one image after the other, and decodes the PNG anew for each because every pass creates
 * its own sharp instance. Sizes that occur in several presets are made each time. The bytes are
 * the sum of the single files, whereas those of the pack are the size of its archive.
 */
async function timeSharp(png: Buffer): Promise<PackTime> {
  const sizes = getAllPresets().flatMap((preset) => preset.sizes);
  const start = performance.now();
  let bytes = 0;
  for (const { width, height } of sizes) {
    const file = await sharp(png).resize(width, height).png({ palette: true, quality: 80 }).toBuffer();
    bytes += file.length;
  }
  return { milliseconds: performance.now() - start, bytes };
}

function describe({ milliseconds, bytes }: PackTime): string {
  // Counts 1024 bytes as one KB, so 300,000 bytes print as 293 KB.
  return `${milliseconds.toFixed(0)} ms, ${(bytes / 1024).toFixed(0)} KB`;
}

function describePause({ milliseconds, pause }: PageTime): string {
  return `${pause.toFixed(0)} ms of ${milliseconds.toFixed(0)} (goal 100)`;
}
