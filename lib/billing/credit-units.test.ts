/*
 * Checks that prices round up to whole hundredths, and that a tiny floating-point excess adds
 * nothing.
 */
import { expect, it } from 'vitest';
import { costMultiplierToCreditUnits } from './credit-units';

it.each([
  [0.07, 7],
  [2.25, 225],
  [12.5, 1250],
  [0, 0],
  [0.001, 1],
  [1.005, 101],
])('converts %d credits to %d hundredths', (credits, units) => {
  expect(costMultiplierToCreditUnits(credits)).toBe(units);
});
