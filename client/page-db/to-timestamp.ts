/** The creation date as a number to sort by. Anything but a valid date counts as the oldest. */
export const toTimestamp = (value: unknown): number => (value instanceof Date && value.getTime()) || 0;
