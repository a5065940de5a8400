// Three small neural networks that replace the trained ones, which aren't public yet, with the same inputs and outputs.
// They treat an area as background when it is connected to the image's edge and has a colour found there.
import { type Constant, type Layer, writeNetwork } from './onnx';

const floats = (values: readonly number[], shape: readonly number[] = [values.length]): Constant => ({
  shape,
  values: Float32Array.from(values),
});
const integers = (...values: readonly number[]): Constant => ({
  shape: [values.length],
  values: BigInt64Array.from(values, BigInt),
});

/** Settings for a pooling layer that gives each pixel the largest value within `reach` pixels. */
const spread = (reach: number) => ({
  kernel_shape: [2 * reach + 1, 2 * reach + 1],
  pads: [reach, reach, reach, reach],
});

const DEPTH_SIZE = 518;
/** Edge colours are sampled as the means of squares of this size. */
const SAMPLE_SIZE = 14;
const LAST_SAMPLE = DEPTH_SIZE / SAMPLE_SIZE - 1;
const SAMPLES_PER_SIDE = 7;

/** Computes how far each pixel's colour is from the nearest edge colour. Ignores the lower edge: portraits touch it. */
export function writeDepthNetwork(): Uint8Array<ArrayBuffer> {
  const takeSide = (side: string): readonly Layer[] => [
    { operator: 'Slice', inputs: ['samples', `${side} from`, `${side} to`, 'axes', `${side} steps`], output: side },
    { operator: 'Reshape', inputs: [side, 'list'], output: `${side} list` },
  ];
  const end = LAST_SAMPLE + 1;
  const step = LAST_SAMPLE / (SAMPLES_PER_SIDE - 1);
  return writeNetwork({
    input: { name: 'image', channels: 3, height: DEPTH_SIZE, width: DEPTH_SIZE },
    output: { name: 'depth', channels: 1, height: DEPTH_SIZE, width: DEPTH_SIZE },
    constants: {
      axes: integers(2, 3),
      list: integers(3, SAMPLES_PER_SIDE),
      'top from': integers(0, 0),
      'top to': integers(1, end),
      'top steps': integers(1, step),
      'left from': integers(0, 0),
      'left to': integers(end, 1),
      'left steps': integers(step, 1),
      'right from': integers(0, LAST_SAMPLE),
      'right to': integers(end, end),
      'right steps': integers(step, 1),
      'weights shape': integers(3 * SAMPLES_PER_SIDE, 3, 1, 1),
      'minus two': floats([-2]),
    },
    layers: [
      {
        operator: 'AveragePool',
        inputs: ['image'],
        output: 'samples',
        settings: { kernel_shape: [SAMPLE_SIZE, SAMPLE_SIZE], strides: [SAMPLE_SIZE, SAMPLE_SIZE] },
      },
      ...['top', 'left', 'right'].flatMap(takeSide),
      {
        operator: 'Concat',
        inputs: ['top list', 'left list', 'right list'],
        output: 'by channel',
        settings: { axis: 1 },
      },
      { operator: 'Transpose', inputs: ['by channel'], output: 'colours', settings: { perm: [1, 0] } },
      // One convolution for all samples because the squared distance of two colours is |a - b|² = |a|² - 2ab + |b|².
      {
        operator: 'ReduceSumSquare',
        inputs: ['colours'],
        output: 'colour squares',
        settings: { axes: [1], keepdims: 0 },
      },
      { operator: 'Mul', inputs: ['colours', 'minus two'], output: 'factors' },
      { operator: 'Reshape', inputs: ['factors', 'weights shape'], output: 'weights' },
      { operator: 'Conv', inputs: ['image', 'weights', 'colour squares'], output: 'differences' },
      { operator: 'ReduceMin', inputs: ['differences'], output: 'smallest', settings: { axes: [1] } },
      { operator: 'ReduceSumSquare', inputs: ['image'], output: 'pixel squares', settings: { axes: [1] } },
      { operator: 'Add', inputs: ['smallest', 'pixel squares'], output: 'sum' },
      { operator: 'Relu', inputs: ['sum'], output: 'squared distance' },
      { operator: 'Sqrt', inputs: ['squared distance'], output: 'depth' },
    ],
  });
}

/** The colour distance from which a pixel counts as subject, and how steeply its opacity then rises. */
const SUBJECT_FROM = 0.15;
const SUBJECT_SLOPE = 5;

const MATTING_SIZE = 256;
const CELL_SIZE = 4;
const CELLS = MATTING_SIZE / CELL_SIZE;
const STEPS_INWARDS = 96;

/** Flood-fills the background from the edge, so that similar colours within the subject, such as an eye, stay. */
export function writeMattingNetwork(): Uint8Array<ArrayBuffer> {
  const isEdge = (cell: number) => cell === 0 || cell === CELLS - 1;
  const frame = Array.from({ length: CELLS ** 2 }, (_, index) =>
    Number(isEdge(index % CELLS) || isEdge(Math.floor(index / CELLS))),
  );
  const cells = { kernel_shape: [CELL_SIZE, CELL_SIZE], strides: [CELL_SIZE, CELL_SIZE] };
  return writeNetwork({
    input: { name: 'rgbd_input', channels: 4, height: MATTING_SIZE, width: MATTING_SIZE },
    output: { name: 'alpha', channels: 1, height: MATTING_SIZE, width: MATTING_SIZE },
    constants: {
      'distance weights': floats([0, 0, 0, SUBJECT_SLOPE], [1, 4, 1, 1]),
      'distance start': floats([-SUBJECT_FROM * SUBJECT_SLOPE]),
      zero: floats([0], []),
      one: floats([1], []),
      frame: floats(frame, [1, 1, CELLS, CELLS]),
      'cell weights': floats(new Array(CELL_SIZE ** 2).fill(1), [1, 1, CELL_SIZE, CELL_SIZE]),
    },
    layers: [
      { operator: 'Conv', inputs: ['rgbd_input', 'distance weights', 'distance start'], output: 'distance' },
      { operator: 'Clip', inputs: ['distance', 'zero', 'one'], output: 'unlike the edge' },
      { operator: 'Sub', inputs: ['one', 'unlike the edge'], output: 'like the edge' },
      // Fills large cells first, because crossing the image takes many steps, and then pixels up to the subject's edge.
      { operator: 'MaxPool', inputs: ['unlike the edge'], output: 'closed cells', settings: cells },
      { operator: 'Sub', inputs: ['one', 'closed cells'], output: 'open cells' },
      { operator: 'Min', inputs: ['frame', 'open cells'], output: 'cells 0' },
      ...fill('cells', 'open cells', STEPS_INWARDS),
      {
        operator: 'ConvTranspose',
        inputs: [`cells ${STEPS_INWARDS}`, 'cell weights'],
        output: 'ground 0',
        settings: cells,
      },
      ...fill('ground', 'like the edge', 2 * CELL_SIZE),
      { operator: 'Sub', inputs: ['one', `ground ${2 * CELL_SIZE}`], output: 'alpha' },
    ],
  });
}

/** Each step extends the filled area by one pixel, but only within `open`. */
const fill = (name: string, open: string, steps: number): readonly Layer[] =>
  Array.from({ length: steps }, (_, step): readonly Layer[] => [
    { operator: 'MaxPool', inputs: [`${name} ${step}`], output: `${name} ${step} spread`, settings: spread(1) },
    { operator: 'Min', inputs: [`${name} ${step} spread`, open], output: `${name} ${step + 1}` },
  ]).flat();

/** The blur of the matting network's mask, in pixels of the refined one. */
const BLUR = 4;

/** Takes the inside from the matting network's mask, and the sharp edge around it from the colour distances. */
export function writeRefinerNetwork(): Uint8Array<ArrayBuffer> {
  return writeNetwork({
    input: { name: 'rgbd_alpha_input', channels: 5, height: 'height', width: 'width' },
    output: { name: 'refined', channels: 1, height: 'height', width: 'width' },
    constants: {
      'distance weights': floats([0, 0, 0, SUBJECT_SLOPE, 0], [1, 5, 1, 1]),
      'distance start': floats([-SUBJECT_FROM * SUBJECT_SLOPE]),
      'outside weights': floats([0, 0, 0, 0, -1], [1, 5, 1, 1]),
      'outside start': floats([1]),
      zero: floats([0], []),
      one: floats([1], []),
    },
    layers: [
      { operator: 'Conv', inputs: ['rgbd_alpha_input', 'distance weights', 'distance start'], output: 'distance' },
      { operator: 'Clip', inputs: ['distance', 'zero', 'one'], output: 'edge' },
      { operator: 'Conv', inputs: ['rgbd_alpha_input', 'outside weights', 'outside start'], output: 'outside' },
      { operator: 'MaxPool', inputs: ['outside'], output: 'outside and near', settings: spread(BLUR) },
      { operator: 'Sub', inputs: ['one', 'outside and near'], output: 'inside' },
      { operator: 'Max', inputs: ['edge', 'inside'], output: 'refined' },
    ],
  });
}
