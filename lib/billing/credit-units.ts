/** Credits travel as whole hundredths: 1234 is shown as 12.34. */
export function formatCreditUnits(units: number): string {
  return (units / 100).toFixed(2);
}

/** A price in credits as whole hundredths, rounded up. 0.07 × 100 is a little over 7 and must stay 7. */
export function costMultiplierToCreditUnits(credits: number): number {
  const units = Math.ceil(credits * 100 - 1e-9);
  return units + 0; // makes 0 of -0
}
