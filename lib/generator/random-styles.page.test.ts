// Compares random styles rendered by the compositor with the same styles as page elements. The two share no code.
import { expect, test } from 'vitest';
import { paintImage } from '../testing/test-images';
import { generateIconPNG } from './compositor';
import { normalizeProcessingOptions, type PartialBackgroundLayer, type ProcessingOptions } from './processing-options';

const SIDE = 1024;

const source = paintImage(300, 200, (context) => {
  context.fillStyle = '#e04020';
  context.fillRect(0, 0, 300, 200);
  context.fillStyle = '#20a0f0';
  context.fillRect(150, 0, 150, 120);
  context.clearRect(40, 40, 60, 90);
});

/** Creates a random generator that gives the same numbers for the same seed. */
function createRandom(seed: number) {
  let state = seed * 2_654_435_761;
  const next = () => {
    state = (Math.imul(state ^ (state >>> 15), 2_246_822_519) + 3_266_489_917) | 0;
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32;
  };
  for (let turn = 0; turn < 5; turn++) next();
  const between = (low: number, high: number) => Math.round(low + next() * (high - low));
  const pick = <Item>(...items: readonly [Item, ...Item[]]): Item => items[between(0, items.length - 1)] ?? items[0];
  const hex = (value: number) => value.toString(16).padStart(2, '0');
  const color = () => `#${[0, 0, 0].map(() => hex(between(0, 255))).join('')}${hex(pick(255, 255, 120, 0))}`;
  return { between, pick, color };
}

function createStyle(seed: number): ProcessingOptions {
  const { between, pick, color } = createRandom(seed);
  const sometimes = (value: number) => pick(0, 0, value);
  const layers = Array.from({ length: between(0, 3) }, (_, index): PartialBackgroundLayer => {
    const type = pick('solid' as const, 'linear-gradient' as const, 'radial-gradient' as const);
    return {
      id: `layer ${index}`,
      type,
      color: color(),
      stops: [
        { color: color(), position: between(0, 40) },
        { color: color(), position: between(50, 100) },
      ],
      angle: between(1, 359),
      position: { x: between(1, 100), y: between(1, 100) },
      shape: pick('square', 'circle', 'rounded'),
      borderRadius: between(0, 50),
      margin: sometimes(between(0, 30)),
      rotation: sometimes(between(-180, 180)),
      offset: { x: sometimes(between(-40, 40)), y: sometimes(between(-40, 40)) },
      clipIcon: pick(true, false),
    };
  });
  return normalizeProcessingOptions({
    iconScale: pick(100, between(20, 250)),
    iconRotation: sometimes(between(-180, 180)),
    iconOffset: { x: sometimes(between(-60, 60)), y: sometimes(between(-60, 60)) },
    iconShape: pick('square', 'circle', 'rounded'),
    iconBorderRadius: between(0, 50),
    iconAdjustments: {
      opacity: pick(100, between(20, 90)),
      brightness: pick(100, between(50, 150)),
      saturation: pick(100, between(0, 200)),
    },
    shadow: {
      enabled: pick(true, false),
      blur: between(0, 60),
      offsetX: between(-40, 40),
      offsetY: between(-40, 40),
      opacity: between(20, 100),
      color: color(),
    },
    backgroundLayers: layers.length > 0 ? layers : null,
  });
}

function writePage(style: ProcessingOptions): string {
  const { iconShape, iconBorderRadius, iconScale, iconRotation, iconOffset, iconAdjustments, shadow } = style;
  const outlines: string[] = [];
  const cut = (shape: string, radius: number, transform = '') => {
    const [r, far] = [radius / 100, 1 - radius / 100];
    const shapes: Readonly<Record<string, string>> = {
      square: '<rect width="1" height="1"/>',
      circle: '<circle cx=".5" cy=".5" r=".5"/>',
      rounded: `<path d="M${r} 0H${far}Q1 0 1 ${r}V${far}Q1 1 ${far} 1H${r}Q0 1 0 ${far}V${r}Q0 0 ${r} 0"/>`,
    };
    const outline = (shapes[shape] ?? '').replace('/>', ` transform="${transform}"/>`);
    outlines.push(`<clipPath id="c${outlines.length}" clipPathUnits="objectBoundingBox">${outline}</clipPath>`);
    return `clip-path:url(#c${outlines.length - 1})`;
  };
  const turn = (degrees: number, scale: number) =>
    `translate(.5 .5) rotate(${degrees}) scale(${scale}) translate(-.5 -.5)`;
  const div = (css: string, content = '') => `<div style="position:absolute;inset:0;${css}">${content}</div>`;

  const layers = style.backgroundLayers.map((layer) => {
    const stops = [...(layer.stops ?? [])].map(({ color, position }) => `${color} ${position}%`).join(',');
    const { x = 50, y = 50 } = layer.position ?? {};
    const paints = {
      solid: layer.color,
      'linear-gradient': `linear-gradient(${layer.angle}deg,${stops})`,
      'radial-gradient': `radial-gradient(circle at ${x}% ${y}%,${stops})`,
    };
    const place = `rotate(${layer.rotation}deg) translate(${layer.offset?.x ?? 0}%,${layer.offset?.y ?? 0}%)`;
    const look = `background:${paints[layer.type]};transform:${place};${cut(layer.shape, layer.borderRadius)}`;
    return div(`${look};inset:${layer.margin}%`);
  });

  const colors = `brightness(${iconAdjustments.brightness}%) saturate(${iconAdjustments.saturation}%)`;
  const image = `<img src="${source}" style="width:100%;height:100%;object-fit:contain;filter:${colors};transform:scale(${iconScale / 100}) rotate(${iconRotation}deg)"/>`;
  const shape = div(
    cut(iconShape, iconBorderRadius, turn(iconRotation, iconScale / 100)),
    div(`opacity:${iconAdjustments.opacity / 100}`, image),
  );
  const length = (pixels: number) => `${(pixels * SIDE) / 400}px`;
  const alpha = ((shadow.opacity / 100) * Number.parseInt(shadow.color.slice(7), 16)) / 255;
  const shade = `drop-shadow(${length(shadow.offsetX)} ${length(shadow.offsetY)} ${length(shadow.blur)} rgb(from ${shadow.color} r g b / ${alpha}))`;
  const moved = div(`transform:translate(${iconOffset.x}%,${iconOffset.y}%)`, shape);
  const icon = style.backgroundLayers
    .filter(({ clipIcon }) => clipIcon)
    .reduce(
      (content, { shape, borderRadius, rotation, margin, offset }) => {
        const move = `translate(${(offset?.x ?? 0) / 100} ${(offset?.y ?? 0) / 100})`;
        return div(cut(shape, borderRadius, `${move} ${turn(rotation, 1 - margin / 50)}`), content);
      },
      div(shadow.enabled ? `filter:${shade}` : '', moved),
    );
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}"><defs>${outlines.join('')}</defs>
    <foreignObject width="${SIDE}" height="${SIDE}"><div xmlns="http://www.w3.org/1999/xhtml"
    style="position:relative;width:${SIDE}px;height:${SIDE}px;overflow:hidden">${layers.join('')}${icon}</div>
    </foreignObject></svg>`;
}

/** Draws the image over grey, so that colours count as much as they are visible. */
async function readColors(url: string): Promise<Uint8ClampedArray> {
  const image = new Image();
  image.src = url;
  await image.decode();
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('no context');
  context.fillStyle = '#808080';
  context.fillRect(0, 0, SIDE, SIDE);
  context.drawImage(image, 0, 0);
  return context.getImageData(0, 0, SIDE, SIDE).data;
}

test.each(Array.from({ length: 12 }, (_, index) => index + 1))('style %i looks the same as in a page', async (seed) => {
  const style = createStyle(seed);
  const icon = await generateIconPNG(source, SIDE, style, 1, 'png', false);
  const [drawn, expected] = await Promise.all([
    readColors(URL.createObjectURL(icon)),
    readColors(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(writePage(style))}`),
  ]);
  let sum = 0;
  let far = 0;
  for (let index = 0; index < drawn.length; index++) {
    const difference = Math.abs((drawn[index] ?? 0) - (expected[index] ?? 0));
    sum += difference;
    if (difference > 24) far++;
  }
  const result = { mean: sum / drawn.length, far: far / drawn.length };
  expect(result.mean < 1 && result.far < 0.003, JSON.stringify({ ...result, style })).toBe(true);
});
