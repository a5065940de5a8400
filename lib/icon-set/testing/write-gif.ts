export interface GifFrame {
  readonly left?: number;
  readonly top?: number;
  readonly width: number;
  readonly height: number;
  readonly color: keyof typeof COLORS;
  /** In hundredths of a second. */
  readonly delay?: number;
  readonly disposal?: number;
}

const COLORS = { white: [255, 255, 255], red: [255, 0, 0], green: [0, 128, 0], blue: [0, 0, 255] } as const;

/** Writes an animation whose frames are rectangles of one colour. */
export function writeGif(side: number, frames: readonly GifFrame[]): Blob {
  const table = new Uint8Array(3 * 128);
  table.set(Object.values(COLORS).flat());
  const screen = [...short(side), ...short(side), 0xf6, 0, 0];
  return new Blob(['GIF89a', Uint8Array.from(screen), table, ...frames.map(writeFrame), Uint8Array.of(0x3b)]);
}

function writeFrame({
  left = 0,
  top = 0,
  width,
  height,
  color,
  delay = 0,
  disposal = 0,
}: GifFrame): Uint8Array<ArrayBuffer> {
  const index = Object.keys(COLORS).indexOf(color);
  const control = [0x21, 0xf9, 4, disposal << 2, ...short(delay), 0, 0];
  const place = [0x2c, ...[left, top, width, height].flatMap(short), 0];
  return Uint8Array.from([...control, ...place, ...writePixels(width * height, index)]);
}

/** Resets the code table after every hundred pixels, so that each code has 8 bits. */
function writePixels(count: number, index: number): number[] {
  const [CLEAR, END] = [128, 129];
  const codes: number[] = [];
  for (let pixel = 0; pixel < count; pixel++) codes.push(...(pixel % 100 === 0 ? [CLEAR, index] : [index]));
  codes.push(END);
  const blocks: number[] = [];
  for (let start = 0; start < codes.length; start += 255) {
    const block = codes.slice(start, start + 255);
    blocks.push(block.length, ...block);
  }
  return [7, ...blocks, 0];
}

const short = (value: number) => [value & 255, value >> 8];
