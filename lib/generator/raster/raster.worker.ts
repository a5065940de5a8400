// One worker of the pool: takes a task at a time and answers with pixels or a file.
import { writeOpaquePng, writePalettePng } from './png-writer';
import { quantizePixels } from './quantizer/quantize';
import { resizeDrawing } from './resize';
import { KEPT_DRAWINGS, type RasterAnswer, type RasterRequest, type RasterTaskName, type RasterTasks } from './tasks';

/** What canvases of the document use when none is given. Those of workers would write WebP files without any loss. */
const WEBP_QUALITY = 0.8;

const drawings = new Map<number, ImageData>();

const tasks: {
  [Name in RasterTaskName]: (input: RasterTasks[Name]['input']) => Promise<RasterTasks[Name]['output']>;
} = {
  resize: ({ drawing: { id, image }, size, sharpen }) => {
    if (image) keepDrawing(id, image);
    const drawing = drawings.get(id);
    if (!drawing) throw new Error(`Drawing ${id} is missing`);
    return resizeDrawing(drawing, size, sharpen);
  },
  place: async ({ image, canvas, at }) => {
    const context = createContext(canvas.width, canvas.height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(await createImageBitmap(image), at.x, at.y, at.width, at.height);
    return context.getImageData(0, 0, canvas.width, canvas.height);
  },
  quantize: async ({ image, options }) => {
    const pixels = readWords(image);
    const reduced = quantizePixels(pixels, image.width, options);
    const file = await writePalettePng(image, reduced);
    reduced.indices.forEach((index, at) => {
      pixels[at] = reduced.palette[index] ?? 0;
    });
    return { file, image };
  },
  encode: ({ image, type }) => {
    const context = createContext(image.width, image.height);
    context.putImageData(image, 0, 0);
    return context.canvas.convertToBlob({ type, quality: WEBP_QUALITY });
  },
  flatten: ({ image }) => writeOpaquePng(image, readWords(image)),
  decode: async ({ file }) => {
    const bitmap = await createImageBitmap(file);
    const context = createContext(bitmap.width, bitmap.height);
    context.drawImage(bitmap, 0, 0);
    bitmap.close();
    return context.getImageData(0, 0, context.canvas.width, context.canvas.height);
  },
};

function keepDrawing(id: number, image: ImageData): void {
  for (const oldest of drawings.keys()) {
    if (drawings.size < KEPT_DRAWINGS) break;
    drawings.delete(oldest);
  }
  drawings.set(id, image);
}

function createContext(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

/** The pixels as little-endian RGBA words, over the same memory. */
function readWords({ data }: ImageData): Uint32Array {
  return new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
}

async function perform<Name extends RasterTaskName>(
  task: Name,
  input: RasterTasks[Name]['input'],
): Promise<RasterTasks[Name]['output']> {
  return tasks[task](input);
}

function answer(message: RasterAnswer, transfer: Transferable[] = []): void {
  postMessage(message, { transfer });
}

addEventListener('message', async ({ data }: MessageEvent<RasterRequest>) => {
  try {
    const output = await perform(data.task, data.input);
    answer({ output }, output instanceof ImageData ? [output.data.buffer] : []);
  } catch (error) {
    answer({ error: error instanceof Error ? error.message : String(error) });
  }
});
