/** Lists are sorted by the creation date. Whatever is no date counts as the oldest. */
export const dateTime = (value: unknown): number => (value instanceof Date && value.getTime()) || 0;
