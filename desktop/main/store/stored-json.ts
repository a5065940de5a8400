/** Reads JSON text that the store wrote itself. Missing and damaged text both give null. */
export function parseStored<T>(text: string | null | undefined): T | null {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** For lists: a row whose JSON text is damaged is left out, and doesn't take the others with it. */
export function toRecords<Row extends { readonly id: string }, Item>(
  rows: readonly Row[],
  toRecord: (row: Row) => Item,
): Item[] {
  return rows.flatMap((row) => {
    try {
      return [toRecord(row)];
    } catch (error) {
      console.warn(`[DesktopStore] ${row.id} is damaged and left out.`, error);
      return [];
    }
  });
}
