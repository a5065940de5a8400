/** Kinds of plain data that records hold. */

/** Anything that has a JSON text. Absent is not among it; null is. */
export type JsonData = object | string | number | boolean | null;

/** Bytes with memory of their own, as the page's image and file interfaces ask for them. */
export type Bytes = Uint8Array<ArrayBuffer>;
