/**
 * Photos whose file lacks its end mark, as after an interrupted copy. Image elements show them. They are as good as whole
 * when their blocks of pixels are there, so these are counted.
 */
const TABLES = 0xc4;
const RESTART_INTERVAL = 0xdd;
const PIXELS = 0xda;
const FRAMES: readonly number[] = [0xc0, 0xc1, 0xc2];
const PROGRESSIVE_FRAME = 0xc2;

interface Component {
  readonly id: number;
  /** Blocks in each unit of a scan. */
  readonly across: number;
  readonly down: number;
  /** How many bits each of a block's 64 numbers still lacks. */
  readonly missingBits: Uint8Array;
}

interface Frame {
  readonly width: number;
  readonly height: number;
  readonly isProgressive: boolean;
  readonly components: readonly Component[];
}

/** For any 16 bits the symbol with which they begin, and 256 times the length of its code. */
type CodeTable = Uint16Array;

interface ScanPart {
  readonly component: Component;
  readonly dc: CodeTable;
  readonly ac: CodeTable;
}

/** Nothing is missing but the end mark, or less than a row of blocks. Fails with a `RangeError` beyond the end. */
export function hasAllJpegPixels(bytes: Uint8Array, view: DataView): boolean {
  const tables = new Map<number, CodeTable>();
  let frame: Frame | undefined;
  let interval = 0;
  let parts: readonly ScanPart[] = [];
  let start = 0;
  for (let at = findMarker(bytes, 2); at < bytes.length; ) {
    const marker = view.getUint8(at + 1);
    const next = at + 2 + view.getUint16(at + 2);
    const data = bytes.subarray(at + 4, next);
    if (marker === TABLES) readTables(data, tables);
    if (marker === RESTART_INTERVAL) interval = view.getUint16(at + 4);
    if (FRAMES.includes(marker)) frame = readFrame(data, view, at + 4);
    if (marker === PIXELS) {
      parts = readScan(data, frame, tables);
      start = next;
    }
    at = findMarker(bytes, next);
  }
  if (!frame?.components.every(({ missingBits }) => missingBits.every((missing) => missing === 0))) return false;
  // The last scan of one that sharpens as it loads holds only the finest differences.
  return frame.isProgressive || lacksFewBlocks(bytes.subarray(start), frame, parts, interval);
}

/** Passes over pixels, and the marks between them. */
function findMarker(bytes: Uint8Array, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const marker = bytes[at + 1] ?? 0;
    if (marker >= 0xc0 && marker < 0xff && !(marker >= 0xd0 && marker <= 0xd8)) return at;
  }
  return bytes.length;
}

function readFrame(data: Uint8Array, view: DataView, at: number): Frame {
  const components = Array.from({ length: data[5] ?? 0 }, (_, index) => {
    const [id = 0, sampling = 0] = data.subarray(6 + 3 * index);
    const [across, down] = [sampling >> 4, sampling & 15];
    if (across * down === 0) throw new RangeError('Empty component');
    return { id, across, down, missingBits: new Uint8Array(64).fill(255) };
  });
  const isProgressive = view.getUint8(at - 3) === PROGRESSIVE_FRAME;
  return { height: view.getUint16(at + 1), width: view.getUint16(at + 3), isProgressive, components };
}

function readTables(data: Uint8Array, tables: Map<number, CodeTable>): void {
  for (let at = 0; at < data.length; ) {
    const table = new Uint16Array(65_536);
    let symbol = at + 17;
    let code = 0;
    for (let length = 1; length <= 16; length++) {
      for (let count = data[at + length] ?? 0; count > 0; count--) {
        const following = code + 2 ** (16 - length);
        table.fill(length * 256 + (data[symbol++] ?? 0), code, following);
        code = following;
      }
    }
    tables.set(data[at] ?? 0, table);
    at = symbol;
  }
}

function readScan(data: Uint8Array, frame: Frame | undefined, tables: ReadonlyMap<number, CodeTable>): ScanPart[] {
  const count = data[0] ?? 0;
  const [first = 0, last = 0, precision = 0] = data.subarray(1 + 2 * count);
  return Array.from({ length: count }, (_, index) => {
    const [id, chosen = 0] = data.subarray(1 + 2 * index);
    const component = frame?.components.find((one) => one.id === id);
    if (!component) throw new RangeError('Unknown component');
    component.missingBits.fill(precision & 15, first, last + 1);
    const find = (key: number) => tables.get(key) ?? new Uint16Array(65_536);
    return { component, dc: find(chosen >> 4), ac: find(16 + (chosen & 15)) };
  });
}

function lacksFewBlocks(data: Uint8Array, frame: Frame, parts: readonly ScanPart[], interval: number): boolean {
  const mostAcross = Math.max(...frame.components.map(({ across }) => across));
  const mostDown = Math.max(...frame.components.map(({ down }) => down));
  const [only] = parts.length === 1 ? parts : [];
  // A component alone is stored block by block, several in units of all that cover the same place.
  const unitWidth = only ? (8 * mostAcross) / only.component.across : 8 * mostAcross;
  const unitHeight = only ? (8 * mostDown) / only.component.down : 8 * mostDown;
  const blocks = parts.flatMap((part) =>
    Array<ScanPart>(only ? 1 : part.component.across * part.component.down).fill(part),
  );
  const row = Math.ceil(frame.width / unitWidth);
  const wanted = row * (Math.ceil(frame.height / unitHeight) - 1);
  if (blocks.length === 0) return false;
  const reader = new BitReader(data);
  for (let unit = 0; unit < wanted; unit++) {
    if (interval > 0 && unit > 0 && unit % interval === 0) reader.restart();
    for (const { dc, ac } of blocks) reader.skipBlock(dc, ac);
    if (reader.isBeyondEnd) return false;
  }
  return true;
}

/** Passes over numbers whose codes tell how many bits follow. */
class BitReader {
  readonly #data: Uint8Array;
  #at = 0;
  #bits = 0;
  #count = 0;
  #isDamaged = false;
  /** Of the bits at hand, those that stand for what isn't there. */
  #padding = 0;

  constructor(data: Uint8Array) {
    this.#data = data;
  }

  get isBeyondEnd(): boolean {
    return this.#isDamaged || this.#padding > this.#count;
  }

  skipBlock(dc: CodeTable, ac: CodeTable): void {
    this.#skipNumber(dc);
    for (let index = 1; index < 64; index++) {
      const symbol = this.#skipNumber(ac);
      if (symbol === 0) break;
      index += symbol >> 4;
    }
  }

  /** Goes on behind the next mark. */
  restart(): void {
    const mark = this.#data.indexOf(0xff, this.#at);
    this.#at = mark < 0 ? this.#data.length : mark + 2;
    this.#count = 0;
    this.#padding = 0;
  }

  #skipNumber(table: CodeTable): number {
    this.#fill();
    const entry = table[(this.#bits >>> (this.#count - 16)) & 0xffff] ?? 0;
    if (entry === 0) this.#isDamaged = true;
    this.#count -= entry >> 8;
    this.#fill();
    this.#count -= entry & 15;
    return entry & 255;
  }

  #fill(): void {
    while (this.#count < 16) {
      const byte = this.#data[this.#at] ?? 0xff;
      const isMark = byte === 0xff && this.#data[this.#at + 1] !== 0;
      if (isMark) this.#padding += 8;
      else this.#at += byte === 0xff ? 2 : 1;
      this.#bits = (this.#bits << 8) | byte;
      this.#count += 8;
    }
  }
}
