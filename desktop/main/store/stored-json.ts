/** Parses JSON that the store has written. Returns null for missing and for damaged text. */
export function parseStored<T>(text: string | null | undefined): T | null {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Converts the rows of a list, leaving out those whose JSON is damaged. */
export function toRecords<Row extends { readonly id: string }, Item>(
  rows: readonly Row[],
  toRecord: (row: Row) => Item,
): Item[] {
  return rows.flatMap((row) => {
    try {
      return [toRecord(row)];
    } catch (error) {
      console.warn(`[DesktopStore] Skipped the damaged record ${row.id}.`, error);
      return [];
    }
  });
}
