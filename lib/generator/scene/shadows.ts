// The icon's shadow: one CSS filter when soft, a fading trail of silhouettes when long.
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { getIconAdjustmentsOpacity } from '../icon-adjustments';
import type { ProcessingOptions } from '../processing-options';

interface ShadowColor {
  readonly rgb: string;
  readonly alpha: number;
}

export interface LongShadowCopy {
  /** Displacement in pixels. */
  readonly x: number;
  readonly y: number;
  /** Red, green and blue, as in "0, 0, 0". */
  readonly rgb: string;
  readonly alpha: number;
}

/** Returns the drop-shadow filter of a soft shadow. The lengths in the style refer to a 400-pixel canvas. */
export function getSoftShadowFilter({ shadow }: ProcessingOptions, size: number): string | undefined {
  if (!shadow.enabled || shadow.type !== 'soft') return undefined;
  const color = readColor(shadow.color);
  if (!color) return undefined;
  const factor = size / 400;
  const [x, y, blur] = [shadow.offsetX, shadow.offsetY, shadow.blur].map((length) => `${length * factor}px`);
  return `drop-shadow(${x} ${y} ${blur} rgba(${color.rgb}, ${(shadow.opacity / 100) * color.alpha}))`;
}

export function hasLongShadow({ shadow }: ProcessingOptions): boolean {
  return shadow.enabled && shadow.type === 'long';
}

/** The copies of a long shadow, nearest first. */
export function getLongShadowCopies(options: ProcessingOptions, size: number): LongShadowCopy[] {
  const { shadow } = options;
  if (!hasLongShadow(options)) return [];
  const color = readColor(shadow.color);
  if (!color) return [];
  const angle = (shadow.angle * Math.PI) / 180;
  const [dx, dy] = [Math.cos(angle), Math.sin(angle)];
  const x = size / 2 + (options.iconOffset.x / 100) * size;
  const y = size / 2 + (options.iconOffset.y / 100) * size;
  const length = (shadow.length / 100) * Math.min(measureReach(x, dx, size), measureReach(y, dy, size));
  const count = Math.min(100, Math.max(20, Math.floor(length / 2)));
  const step = length / count;
  const opacity = color.alpha * getIconAdjustmentsOpacity(options.iconAdjustments);
  return Array.from({ length: count }, (_, index) => {
    const copy = index + 1;
    const fade = 1 - (copy / count) ** 1.5;
    return { x: dx * step * copy, y: dy * step * copy, rgb: color.rgb, alpha: opacity * fade };
  });
}

/** Returns the length at which a shadow in this direction reaches the edge of the canvas on one axis. */
function measureReach(centre: number, direction: number, size: number): number {
  if (Math.abs(direction) < 1e-6) return Number.POSITIVE_INFINITY;
  return (direction > 0 ? size - centre : centre) / Math.abs(direction);
}

function readColor(hexa: string): ShadowColor | undefined {
  const [, rgb, alpha] = /^rgba\((\d+, \d+, \d+), ([\d.e-]+)\)$/.exec(hexaToRgba(hexa)) ?? [];
  return rgb && alpha ? { rgb, alpha: Number(alpha) } : undefined;
}
