// The editor with a 4096-pixel image: how smoothly a slider drags, and how soon the platforms' icons are redrawn.
import tailwindcss from '@tailwindcss/vite';
import { getPresetNames } from '@/lib/generator/presets';
import { offlineIconsPlugin } from '../build/offline-icons';
import { openPage } from './page';

/**
 * Drives the editor page and prints the slider's frame rate for each style, then the time until
 * the icons are redrawn. The page keeps its options between calls and lays each style over them,
 * so the order of the rows matters: the glass row switches off the shadow that the row before it
 * left on.
 */
const STYLES = [
  ['plain', 'iconScale', {}],
  ['soft shadow', 'iconScale', { shadow: { enabled: true, type: 'soft' } }],
  ['long shadow', 'iconRotation', { shadow: { enabled: true, type: 'long' } }],
  ['glass', 'iconScale', { shadow: { enabled: false }, liquidGlass: { enabled: true } }],
] as const;

type TileTime = Record<'time' | 'images', number>;

export async function run(): Promise<void> {
  const page = await openPage('scripts/bench/editor.page.ts', [tailwindcss(), offlineIconsPlugin()]);
  await page.run('openEditor', 4096);
  for (const [name, field, style] of STYLES) {
    const { still, dragged } = await page.run<Record<'still' | 'dragged', number>>('countFrames', field, style);
    console.log(`  slider, ${name.padEnd(12)} ${dragged.toFixed(0)} frames a second (still: ${still.toFixed(0)})`);
  }
  // Called for its effect alone: it switches off the glass left by the last style, so that the
  // tile times below do not include it. The frame rates are dropped.
  await page.run('countFrames', 'iconScale', { liquidGlass: { enabled: false } });
  const [ios, all] = [
    await page.run<TileTime>('timeTiles', ['ios']),
    await page.run<TileTime>('timeTiles', getPresetNames()),
  ];
  const plain = await page.run<number>('timeCanvases', 'ios');
  console.log(
    `  icons of ios         ${ios.time.toFixed(0)} ms after a change (goal 300; plain canvases: ${plain.toFixed(0)})`,
  );
  console.log(`  icons of all         ${all.time.toFixed(0)} ms after a change, ${all.images} images`);
  await page.close();
}
