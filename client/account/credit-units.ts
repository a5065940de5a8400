/** Credits travel as whole hundredths: 1234 is shown as 12.34. */
export function formatCreditUnits(units: number): string {
  return (units / 100).toFixed(2);
}
