// Encodes and decodes the bridge's messages, on both ends. Large byte arrays follow their message, unpacked and in
// chunks, so that page, engine and host can work on them in parallel.
import { Packr } from 'msgpackr/pack';

const MIN_LARGE_BYTES = 2 ** 16;
const CHUNK_BYTES = 2 ** 20;
/** Deep enough for every record that holds bytes. */
const MAX_SEARCH_DEPTH = 8;

interface LargeBytes {
  readonly path: readonly string[];
  readonly bytes: Uint8Array;
}

type Container = Record<string, unknown>;

const isContainer = (value: unknown): value is Container =>
  Array.isArray(value) ||
  (typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype);

// Small byte arrays get their own memory, so that callers can pass on their whole buffers.
const packr = new Packr({ structuredClone: true, copyBuffers: true });

/** Moves large byte arrays to `large`, and leaves null in their place. A value without any is returned unchanged. */
function extractLargeBytes(value: unknown, path: readonly string[], large: LargeBytes[]): unknown {
  if (value instanceof Uint8Array && value.length >= MIN_LARGE_BYTES) {
    large.push({ path, bytes: value });
    return null;
  }
  if (!isContainer(value) || path.length === MAX_SEARCH_DEPTH) return value;
  let copy: Container | undefined;
  for (const key of Object.keys(value)) {
    const kept = extractLargeBytes(value[key], [...path, key], large);
    if (kept === value[key]) continue;
    copy ??= Array.isArray(value) ? Object.assign([], value) : { ...value };
    copy[key] = kept;
  }
  return copy ?? value;
}

/** Returns the messages that carry a frame, in order. */
export function encode(frame: unknown): readonly Uint8Array[] {
  const large: LargeBytes[] = [];
  const kept = extractLargeBytes(frame, [], large);
  const head = packr.pack([kept, ...large.map(({ path, bytes }) => [bytes.length, ...path])]);
  const chunks = large.flatMap(({ bytes }) => {
    const count = Math.ceil(bytes.length / CHUNK_BYTES);
    return Array.from({ length: count }, (_, index) => bytes.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES));
  });
  return [head, ...chunks];
}

/** Reassembles the frames of one connection. */
export class Decoder<Frame> {
  #frame: Frame | undefined;
  #incomplete: { readonly bytes: Uint8Array; filled: number }[] = [];

  /** Returns a frame when this message completes it. */
  push(message: Uint8Array): Frame | undefined {
    const [next] = this.#incomplete;
    if (next) {
      next.bytes.set(message, next.filled);
      next.filled += message.length;
      if (next.filled === next.bytes.length) this.#incomplete.shift();
    } else {
      this.#open(message);
    }
    return this.#incomplete.length === 0 ? this.#frame : undefined;
  }

  #open(message: Uint8Array): void {
    const [frame, ...large]: [Frame, ...[number, ...string[]][]] = packr.unpack(message);
    this.#frame = frame;
    this.#incomplete = large.map(([length, ...path]) => {
      const bytes = new Uint8Array(length);
      setBytes(frame, path, bytes);
      return { bytes, filled: 0 };
    });
  }
}

function setBytes(container: unknown, [key = '', ...rest]: readonly string[], bytes: Uint8Array): void {
  if (!isContainer(container)) return;
  if (rest.length === 0) container[key] = bytes;
  else setBytes(container[key], rest, bytes);
}
