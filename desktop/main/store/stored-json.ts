/** Reads JSON text that the store wrote itself. Missing and damaged text both give null. */
export function parseStored<T>(text: string | null | undefined): T | null {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
