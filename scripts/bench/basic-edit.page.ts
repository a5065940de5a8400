// Shows the dialog that edits images on this device, with a large image.
import { createElement as create } from 'react';
import { createRoot } from 'react-dom/client';
import styles from '@/app/root.css?inline';
import { BasicEditDialog } from '@/components/ai/tools/basic-edit/BasicEditDialog';
import { TooltipProvider } from '@/components/ui';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { nextFrame, paintImage, pause, runFrames, waitFor } from './frames.page';

/**
 * Opens the editing dialog and drives it with synthetic key, click and pointer events. The dialog
 * stays open between calls: `openDialog` comes first, then `countFrames`, which ends in the Magic
 * Eraser, where `eraseSpots` expects to find the `Rect` button. After a drag, work counts as
 * finished once `isWaiting` finds no inline style containing `wait` beside the canvas.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const findButton = (text: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent === text);
const isWaiting = () => find('canvas')?.parentElement?.querySelector('[style*="wait"]') != null;

/** Opens an image of `side` pixels. Resolves to the milliseconds until it can be edited. */
export async function openDialog(side: number): Promise<number> {
  document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
  const image = URL.createObjectURL(await paintImage(side));
  const dialog = create(BasicEditDialog, { open: true, onOpenChange: () => {}, sourceImageUrl: image });
  const start = performance.now();
  createRoot(document.body.appendChild(document.createElement('div'))).render(
    create(TestLanguage, null, create(TooltipProvider, null, dialog)),
  );
  await waitFor(() => find('canvas') !== null && !find('[role=status]'));
  const time = performance.now() - start;
  await pause(2000);
  return time;
}

/** Frames per second while the page is idle, and while each tool is dragged. */
export async function countFrames(): Promise<Record<string, number>> {
  const still = await runFrames(() => {});
  const slider = find('[role=slider]');
  const press = (key: string) => slider?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  // The keys go right for 40 frames and then left for 40, so the slider does not simply run to one
  // end and stop changing.
  const adjustments = await runFrames((frame) => press(frame % 80 < 40 ? 'ArrowRight' : 'ArrowLeft'));
  findButton('Crop')?.click();
  await pause(500);
  const crop = await countFramesWhileDragging();
  findButton('Cancel')?.click();
  await nextFrame();
  findButton('Magic Eraser')?.click();
  await pause(500);
  findButton('Lasso')?.click();
  await nextFrame();
  const eraser = await countFramesWhileDragging();
  return { still, adjustments, crop, eraser };
}

/** Erases `count` spots. Resolves to the average milliseconds for one. */
export async function eraseSpots(count: number): Promise<number> {
  findButton('Rect')?.click();
  await nextFrame();
  const start = performance.now();
  for (let spot = 0; spot < count; spot++) {
    // Spot 14 starts at x = 20 + 9 * 14 = 146 and y = 20 + 37 * 1 = 57. As 50 and 13 share no
    // factor, the first 650 spots all start at different places.
    const [x, y] = [20 + 9 * (spot % 50), 20 + 37 * (spot % 13)];
    send('pointerdown', x, y);
    send('pointermove', x + 30, y + 200);
    send('pointerup', x + 30, y + 200);
    // Gives the dialog a frame to show that it is working. Checked at once, `isWaiting` could
    // still be false, and the wait below would end too early.
    await nextFrame();
    await waitFor(() => !isWaiting());
  }
  return (performance.now() - start) / count;
}

async function countFramesWhileDragging(): Promise<number> {
  send('pointerdown', 250, 250);
  const frames = await runFrames((frame) => {
    // The pointer circles around (250, 250) with a radius of 90, one turn in about 126 frames (2π
    // * 20), so each frame has a new position to draw.
    send('pointermove', 250 + 90 * Math.cos(frame / 20), 250 + 90 * Math.sin(frame / 20));
  });
  send('pointerup', 250, 250);
  await nextFrame();
  await waitFor(() => !isWaiting());
  return frames;
}

function send(type: string, x: number, y: number): void {
  // Takes the last canvas in the document and adds its corner to the event, so `x` and `y` count
  // from that canvas's top left.
  const overlay = [...document.querySelectorAll('canvas')].at(-1);
  const { left = 0, top = 0 } = overlay?.getBoundingClientRect() ?? {};
  overlay?.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: left + x, clientY: top + y }));
}
