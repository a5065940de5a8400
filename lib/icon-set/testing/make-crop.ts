import { paintImage } from '@/lib/testing/test-images';
import type { IconSetCrop } from '../crops';
import { iconSetIconFileName } from '../icon-set-spec';
import { encodeApng } from '../worker/apng';

/** Creates a 64-pixel icon: a square of one colour on a transparent background. */
export async function makeCrop(index: number, name: string, color = 'black', more: Partial<IconSetCrop> = {}) {
  const dataUrl = paintImage(64, 64, (context) => {
    context.fillStyle = color;
    context.fillRect(16, 16, 32, 32);
  });
  const png = await (await fetch(dataUrl)).blob();
  const fileName = iconSetIconFileName(name, index);
  const crop: IconSetCrop = { index, name, fileName, size: 64, monochrome: color === 'black', png, ...more };
  return crop;
}

export async function makeAnimatedCrop(index: number, name: string): Promise<IconSetCrop> {
  const [first, second] = await Promise.all([makeCrop(index, name), makeCrop(index, name, 'red')]);
  const frames = [
    { png: first.png, durationMs: 100 },
    { png: second.png, durationMs: 40 },
  ];
  return { ...first, animation: { frames, preview: await encodeApng(frames) } };
}
