// Measures in the page how fast the materials library opens, scrolls and searches.
import { nextFrame, paintImage, pause } from './frames.page';

const IMAGE_COUNT = 10_000;
const FILES = 200;
/** `.scroll-knob` excludes the strip of recent images, which has the same kind of tiles. */
const TILE = '.scroll-knob [data-index]';

/** The position of the library's list, and the width of a tile. */
let view = { place: new DOMRect(), side: 0 };

/** Milliseconds from the click until the first row of images is drawn. */
export async function timeOpening(): Promise<number> {
  const button = [...document.querySelectorAll('button')].find((candidate) => candidate.textContent === 'Full Library');
  const start = performance.now();
  button?.click();
  for (;;) {
    const images = [...document.querySelectorAll<HTMLImageElement>(`${TILE} img`)].slice(0, 6);
    if (images.length === 6 && images.every(({ complete, naturalWidth }) => complete && naturalWidth > 0)) break;
    await nextFrame();
  }
  await nextFrame();
  const time = performance.now() - start;
  view = {
    place: document.querySelector('.scroll-knob')?.getBoundingClientRect() ?? view.place,
    side: document.querySelector(TILE)?.getBoundingClientRect().width ?? 0,
  };
  return time;
}

/** Replaces the application with a plain list of the same size, with as many images of the same size. */
export async function showPlainImages(): Promise<void> {
  const { place, side } = view;
  const files = await Promise.all(Array.from({ length: FILES }, () => paintImage(384)));
  const urls = files.map((file) => URL.createObjectURL(file));
  const list = document.createElement('div');
  list.className = 'scroll-knob';
  list.style.cssText = `position: fixed; left: ${place.x}px; top: ${place.y}px; width: ${place.width}px;
    height: ${place.height}px; overflow: hidden scroll; background: #222`;
  for (let index = 0; index < IMAGE_COUNT; index++) {
    const image = new Image(side, side);
    image.src = urls[index % FILES] ?? '';
    image.style.cssText = 'margin: 0 12px 12px 0; vertical-align: top';
    list.append(image);
  }
  const body = document.createElement('body');
  body.append(list);
  document.documentElement.replaceChildren(body);
  await pause(3000);
}

/** Frames per second while the list scrolls down from its top, by `step` pixels for each frame. */
export async function countFrames(step: number): Promise<number> {
  const list = document.querySelector('.scroll-knob');
  list?.scrollTo(0, 0);
  await pause(1000);
  const start = performance.now();
  let frames = 0;
  while (performance.now() - start < 4000) {
    list?.scrollBy(0, step);
    frames++;
    await nextFrame();
  }
  return (frames / (performance.now() - start)) * 1000;
}

/** Calls `step`. Resolves to the page's longest freeze until `isDone` returns true. */
async function findPause(step: () => void, isDone: () => boolean): Promise<number> {
  let longest = 0;
  const watch = new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
  });
  watch.observe({ type: 'longtask' });
  step();
  while (!isDone()) await pause(20);
  await pause(500);
  watch.disconnect();
  return longest;
}

const findButton = (text: string) =>
  [...document.querySelectorAll('button')].find(({ textContent, ariaLabel }) => (ariaLabel ?? textContent) === text);
const readStatus = () => document.querySelector('[role="dialog"] [role="status"]')?.textContent ?? '';

/** Selects all materials, then deletes them. Resolves to the longest freeze in each step, and the deletion's time. */
export async function timeDeletion(): Promise<readonly [selection: number, deletion: number, seconds: number]> {
  findButton('Select multiple')?.click();
  await pause(500);
  const selection = await findPause(
    () => findButton('Select All')?.click(),
    () => !readStatus().startsWith('0'),
  );
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.startsWith('Delete'))?.click();
  await pause(500);
  const start = performance.now();
  let end = start;
  const deletion = await findPause(
    () => findButton('Delete All')?.click(),
    () => {
      end = performance.now();
      return document.querySelector(TILE) === null;
    },
  );
  return [selection, deletion, (end - start) / 1000];
}

/** Types four characters. Resolves to the longest time in milliseconds until the list shows the results for one. */
export async function timeTyping(): Promise<number> {
  const field = document.querySelector<HTMLInputElement>('input[type="search"]');
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
  let slowest = 0;
  for (const text of ['7', '73', '731', '7312']) {
    const start = performance.now();
    setValue?.call(field, text);
    field?.dispatchEvent(new Event('input', { bubbles: true }));
    const isShown = () => {
      const names = [...document.querySelectorAll(TILE)].map((tile) => tile.getAttribute('aria-label') ?? '');
      return names.length > 0 && names.every((name) => name.includes(text));
    };
    while (!isShown()) await nextFrame();
    slowest = Math.max(slowest, performance.now() - start);
  }
  return slowest;
}
