/** Types of plain data in records. */

/** Any value that JSON can represent, including null, but not undefined. */
export type JsonData = object | string | number | boolean | null;

/**
 * Bytes that can be passed to blobs, responses and images. They may be a view of a larger message: never use `.buffer`
 * alone.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

/** Returns the message of a thrown value, or the fallback when it has none. */
export function errorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}
