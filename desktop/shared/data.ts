/** Kinds of plain data that records hold. */

/** Anything that has a JSON text. Absent is not among it; null is. */
export type JsonData = object | string | number | boolean | null;

/**
 * Bytes that blobs, responses and images take as they are. They may be a view of a larger message:
 * never use `.buffer` bare.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

/** The message of a thrown value, or the fallback when it has none. */
export function errorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}
