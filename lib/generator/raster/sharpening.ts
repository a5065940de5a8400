import type { Sharpening } from './kernels/kernels';

/** Settings of the unsharp mask for icons of up to `upTo` pixels a side. Larger icons need none. */
const STEPS: readonly (Sharpening & { readonly upTo: number })[] = [
  { upTo: 16, amount: 80, radius: 0.6, threshold: 2 },
  { upTo: 32, amount: 120, radius: 0.8, threshold: 1 },
  { upTo: 48, amount: 100, radius: 1, threshold: 1 },
  { upTo: 64, amount: 80, radius: 1, threshold: 0 },
  { upTo: 96, amount: 60, radius: 1, threshold: 0 },
  { upTo: 128, amount: 40, radius: 1, threshold: 0 },
];

export function getSharpening(size: number): Sharpening | undefined {
  return STEPS.find(({ upTo }) => size <= upTo);
}
