// The grid of the preview's "apple-grid" background. It is never part of a rendered icon.
import { getShapePath } from './shapes';

export const APPLE_GRID_BACKGROUND_COLOR = '#F5F6F8';

const SIDE = 1024;
const GRID_LINES = [128, 256, 384, 512, 640, 768, 896];
const CIRCLE_RADII = [410, 256, 102];

export function createAppleGridGuideDataUrl(): string {
  const lines = [
    `M 0 0 L ${SIDE} ${SIDE}`,
    `M ${SIDE} 0 L 0 ${SIDE}`,
    ...GRID_LINES.map((position) => `M ${position} 0 L ${position} ${SIDE}`),
    ...GRID_LINES.map((position) => `M 0 ${position} L ${SIDE} ${position}`),
  ].map((path) => `<path d="${path}" vector-effect="non-scaling-stroke"/>`);
  const circles = CIRCLE_RADII.map(
    (radius) => `<circle cx="512" cy="512" r="${radius}" vector-effect="non-scaling-stroke"/>`,
  );
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${SIDE} ${SIDE}" fill="none">` +
    `<rect width="${SIDE}" height="${SIDE}" fill="${APPLE_GRID_BACKGROUND_COLOR}"/>` +
    `<path d="${getShapePath('squircle')}" transform="scale(${SIDE})" fill="rgba(96, 96, 96, 0.14)"/>` +
    `<g stroke="#2490F0" stroke-width="2" stroke-opacity="0.45">${lines.join('')}${circles.join('')}</g></svg>`;
  return `data:image/svg+xml;charset=UTF-8,${encodeURIComponent(svg)}`;
}
