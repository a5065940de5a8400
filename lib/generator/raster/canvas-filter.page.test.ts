import { expect, test } from 'vitest';
import { addMissingCanvasFilter } from './canvas-filter';

const { prototype } = OffscreenCanvasRenderingContext2D;

function createContext(): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(60, 60).getContext('2d');
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

/** On white, because the colours of almost transparent pixels are inexact. */
function paint(filter: string): Uint8ClampedArray {
  const source = createContext();
  source.fillStyle = '#e63';
  source.fillRect(20, 16, 24, 20);
  source.fillStyle = 'rgb(40 90 200 / 60%)';
  source.fillRect(10, 24, 20, 24);
  const context = createContext();
  context.fillStyle = '#fff';
  context.fillRect(0, 0, 60, 60);
  context.scale(0.9, 0.9);
  context.save();
  context.filter = filter;
  context.globalAlpha = 0.8;
  context.drawImage(source.canvas, 0, 0);
  context.restore();
  context.drawImage(source.canvas, 40, 40); // without the filter
  return context.getImageData(0, 0, 60, 60).data;
}

test.each([
  ['brightness(130%) contrast(70%) saturate(160%)', 3],
  ['blur(4px)', 6],
  ['blur(3px) saturate(0.9) brightness(1.04) contrast(0.96)', 6],
])('browsers without filters for canvases paint %s like others', (filter, tolerance) => {
  const native = Object.getOwnPropertyDescriptors(prototype);
  const expected = paint(filter);
  Reflect.deleteProperty(prototype, 'filter');
  try {
    addMissingCanvasFilter();
    const painted = paint(filter);
    const differences = expected.map((value, i) => Math.abs(value - (painted[i] ?? 0)));
    expect(Math.max(...differences)).toBeLessThanOrEqual(tolerance);
  } finally {
    Object.defineProperties(prototype, native);
  }
});
