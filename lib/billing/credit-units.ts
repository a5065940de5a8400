/** Credits are stored and sent as whole hundredths: 1234 is shown as 12.34. */
export function formatCreditUnits(units: number): string {
  return (units / 100).toFixed(2);
}

/** Converts a price to whole hundredths, rounding up. 0.07 × 100 is slightly more than 7 and must stay 7. */
export function costMultiplierToCreditUnits(credits: number): number {
  const units = Math.ceil(credits * 100 - 1e-9);
  return units + 0; // turns -0 into 0
}
