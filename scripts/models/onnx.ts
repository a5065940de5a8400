// Writes neural networks in the ONNX format, as far as `networks.ts` needs it.

type Bytes = readonly number[];

/** Weights and other fixed values. Sizes and positions are integers, which are a type of their own in the format. */
export interface Constant {
  readonly shape: readonly number[];
  readonly values: Float32Array | BigInt64Array;
}

/** One operation. Its `inputs` are names of earlier outputs, of constants, or of the network's input. */
export interface Layer {
  readonly operator: string;
  readonly inputs: readonly string[];
  readonly output: string;
  readonly settings?: Readonly<Record<string, number | readonly number[]>>;
}

/** The network's input or output. A size that is known only at run time is given as a name. */
export interface TensorInfo {
  readonly name: string;
  readonly channels: number;
  readonly height: number | string;
  readonly width: number | string;
}

export interface Network {
  readonly input: TensorInfo;
  readonly output: TensorInfo;
  readonly constants: Readonly<Record<string, Constant>>;
  readonly layers: readonly Layer[];
}

const FORMAT_VERSION = 8;
const OPERATORS_VERSION = 13;
const FLOAT = 1;
const INT64 = 7;
const INT_ATTRIBUTE = 2;
const INTS_ATTRIBUTE = 7;
/** An id that the format doesn't define, so that readers skip the field. */
const PADDING_FIELD = 1000;

function varint(value: number): Bytes {
  return value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))];
}

function field(id: number, value: number | string | Bytes): Bytes {
  if (typeof value === 'number') return [...varint(id * 8), ...varint(value)];
  const bytes = typeof value === 'string' ? [...new TextEncoder().encode(value)] : value;
  return [...varint(id * 8 + 2), ...varint(bytes.length), ...bytes];
}

function writeConstant(name: string, { shape, values }: Constant): Bytes {
  const bytes = new Uint8Array(values.buffer, values.byteOffset, values.byteLength);
  const type = values instanceof Float32Array ? FLOAT : INT64;
  return [
    ...shape.flatMap((length) => field(1, length)),
    ...field(2, type),
    ...field(8, name),
    ...field(9, [...bytes]),
  ];
}

function writeLayer({ operator, inputs, output, settings = {} }: Layer): Bytes {
  const attributes = Object.entries(settings).map(([name, value]) => {
    const content =
      typeof value === 'number'
        ? [...field(3, value), ...field(20, INT_ATTRIBUTE)]
        : [...value.flatMap((item) => field(8, item)), ...field(20, INTS_ATTRIBUTE)];
    return field(5, [...field(1, name), ...content]);
  });
  return [
    ...inputs.flatMap((input) => field(1, input)),
    ...field(2, output),
    ...field(4, operator),
    ...attributes.flat(),
  ];
}

function writeTensorInfo({ name, channels, height, width }: TensorInfo): Bytes {
  const sizes = [1, channels, height, width].map((size) => field(typeof size === 'number' ? 1 : 2, size));
  const shape = sizes.flatMap((size) => field(1, size));
  return [...field(1, name), ...field(2, field(1, [...field(1, FLOAT), ...field(2, shape)]))];
}

export function writeNetwork({ input, output, constants, layers }: Network): Uint8Array<ArrayBuffer> {
  const graph = [
    ...layers.flatMap((layer) => field(1, writeLayer(layer))),
    ...field(2, 'network'),
    ...Object.entries(constants).flatMap(([name, constant]) => field(5, writeConstant(name, constant))),
    ...field(11, writeTensorInfo(input)),
    ...field(12, writeTensorInfo(output)),
  ];
  return Uint8Array.from([...field(1, FORMAT_VERSION), ...field(7, graph), ...field(8, field(2, OPERATORS_VERSION))]);
}

/** The header of a padding field that fills a network of `length` bytes up to `size` bytes with zeros. */
export function createPaddingHeader(length: number, size: number): Uint8Array<ArrayBuffer> {
  const tag = varint(PADDING_FIELD * 8 + 2);
  // The number of zeros takes one to four bytes itself.
  for (let digits = 1; digits <= 4; digits += 1) {
    const count = varint(size - length - tag.length - digits);
    if (count.length === digits) return Uint8Array.from([...tag, ...count]);
  }
  throw new Error(`A network of ${length} bytes can't be padded to ${size}`);
}
