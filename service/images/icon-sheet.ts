// Draws icons of a set as an image model would: a grid on a white background, one vector icon, or an animation.
import sharp from 'sharp';
import { getIconSetGridSize, type IconSetAnimation, type IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { hslToHex } from '@/lib/utils/color';
import { findIcon, hashText } from './icons';
import { drawSvg, type ImageFile, readImageFile } from './image-file';

const SIDE = 1024;
const ANIMATION_SIDE = 256;
/** The share of its cell's side that an icon fills. */
const FILL = 0.75;

export function drawIconSheet(spec: IconSetSpec): Promise<ImageFile> {
  const [first = ''] = spec.icons;
  if (spec.outputFormat === 'svg') return Promise.resolve(composeVectorIcon(first, spec));
  if (spec.animation) return drawAnimatedIcon(first, spec, spec.animation);
  const columns = getIconSetGridSize(spec.icons.length);
  const cells = spec.icons.map((name, index) => placeIcon(name, spec, index % columns, Math.floor(index / columns)));
  return drawSvg(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}" viewBox="0 0 ${columns} ${columns}">
<rect width="${columns}" height="${columns}" fill="#fff"/>${cells.join('')}</svg>`,
  );
}

function placeIcon(name: string, spec: IconSetSpec, column: number, row: number): string {
  const margin = (1 - FILL) / 2;
  return `<g transform="translate(${column + margin} ${row + margin}) scale(${FILL / 24})">${paint(name, spec)}</g>`;
}

/** Draws the icon in black, or in a colour that stands out from the white background. */
function paint(name: string, { appearance }: IconSetSpec): string {
  const color =
    appearance === 'monochrome' ? '#000000' : hslToHex({ hue: hashText(name) % 360, saturation: 75, lightness: 42 });
  return findIcon(name).replaceAll('currentColor', color);
}

function composeVectorIcon(name: string, spec: IconSetSpec): ImageFile {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">${paint(name, spec)}</svg>`;
  return { bytes: Buffer.from(svg), mimeType: 'image/svg+xml', width: 24, height: 24 };
}

/** Rotates the icon back and forth around its centre in a seamless loop. */
async function drawAnimatedIcon(
  name: string,
  spec: IconSetSpec,
  { frameCount, frameDurationMs }: IconSetAnimation,
): Promise<ImageFile> {
  const margin = (24 / FILL - 24) / 2;
  const side = 24 / FILL;
  const icon = paint(name, spec);
  const frames = Array.from({ length: frameCount }, (_, index) => {
    const angle = 15 * Math.sin((2 * Math.PI * index) / frameCount);
    return sharp(
      Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" width="${ANIMATION_SIDE}" height="${ANIMATION_SIDE}" viewBox="${-margin} ${-margin} ${side} ${side}">
<rect x="${-margin}" y="${-margin}" width="${side}" height="${side}" fill="#fff"/><g transform="rotate(${angle} 12 12)">${icon}</g></svg>`,
      ),
    )
      .png()
      .toBuffer();
  });
  const delay = Array.from({ length: frameCount }, () => frameDurationMs);
  const bytes = await sharp(await Promise.all(frames), { join: { animated: true } })
    .gif({ delay, loop: 0 })
    .toBuffer();
  const file = await readImageFile(bytes);
  if (!file) throw new Error('Failed to read back the animation.');
  return file;
}
