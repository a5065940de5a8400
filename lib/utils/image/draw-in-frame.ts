/**
 * Renders images from outside. An SVG may take hours or all memory, which its text doesn't reveal. So pages get its
 * pixels from a frame, which the browser runs in a process of its own and which can be ended.
 */
import { type PoolWorker, WorkerPool } from '../worker-pool';
import { wrapPixels } from './bitmap-file';
import FRAME_SCRIPT from './frame-script.js?raw';
import { identifyImage, UNKNOWN_MIME_TYPE } from './image-format';
import { ImageRefusal } from './image-refusal';

export interface DrawnFile {
  /** The image's own size, as in an image element. For an SVG without a size, the extent of its contents. */
  readonly width: number;
  readonly height: number;
  /**
   * One image for each requested length of the longer side. Photos aren't enlarged. Up to 512 pixels, images are WebP
   * files, above that uncompressed bitmap files.
   */
  readonly images: readonly Blob[];
}

/** In pixels of the image's own size. */
type ImagePart = readonly [x: number, y: number, width: number, height: number];

interface FrameRequest {
  readonly file: Blob;
  readonly isDrawing: boolean;
  readonly sides: readonly number[];
  readonly part?: ImagePart;
  /** Requests the elements of an SVG instead of images. */
  readonly isMarkupWanted?: boolean;
}

interface FrameResponse {
  readonly width: number;
  readonly height: number;
  readonly pictures: readonly FrameImage[];
}

interface FrameImage {
  readonly width: number;
  readonly height: number;
  readonly file: Blob | null;
  readonly pixels: Blob | null;
}

/** Applies to all that is loaded after the frame's own script: SVGs may neither run scripts nor load anything. */
const FRAME_POLICY =
  "default-src 'none'; style-src 'unsafe-inline' data:; img-src data:; font-src data:; connect-src data:";

const USUAL_SIDE = 2048;

/** Larger images get a longer timeout. They are only requested after a smaller one has been drawn. */
const scaleTimeout =
  (ms: number) =>
  ({ sides }: FrameRequest): number =>
    ms * (Math.max(USUAL_SIDE, ...sides) / USUAL_SIDE) ** 2;

/** Normal SVGs take 15 to 300 ms. */
const frames = new WorkerPool<FrameRequest>(openFrame, { workers: 3, timeoutMs: scaleTimeout(2000) });
/**
 * Requests that time out are retried here, where they don't delay others and only one at a time fills the memory. The
 * largest photos take a few seconds, or many more on a busy machine.
 */
const retryFrames = {
  drawing: new WorkerPool<FrameRequest>(openFrame, { workers: 1, timeoutMs: scaleTimeout(8000) }),
  photo: new WorkerPool<FrameRequest>(openFrame, { workers: 1, timeoutMs: () => 30_000 }),
};

const isTimeout = (error: unknown): boolean => error instanceof DOMException && error.name === 'TimeoutError';

/** Ordinary browsers run all frames in one process, which an endless SVG keeps busy until all frames are removed. */
function endFramesAfterTimeout(error: unknown): never {
  if (isTimeout(error)) for (const pool of [frames, ...Object.values(retryFrames)]) pool.terminateIdle();
  throw error;
}

const requestFromFrame = <Result>(request: FrameRequest): Promise<Result> =>
  frames
    .run<Result>(request)
    .catch(endFramesAfterTimeout)
    .catch((error: unknown) => {
      if (!isTimeout(error)) throw error;
      return retryFrames[request.isDrawing ? 'drawing' : 'photo'].run<Result>(request).catch(endFramesAfterTimeout);
    });

/** Checks the file's type, which any program may have written ("image/SVG+XML; charset=…"). */
export const isSvg = (file: Blob): boolean => /^\s*image\/svg/i.test(file.type);

type DrawGuard = (file: Blob, draw: () => Promise<DrawnFile>) => Promise<DrawnFile>;

let guard: DrawGuard = (_, draw) => draw();

/** Sends all drawing through a guard, for pages whose frames may share a process with each other and the page. */
export function setDrawGuard(drawGuard: DrawGuard): void {
  guard = drawGuard;
}

/** Rendered when only the size is requested: an endless SVG loads at once, so only rendering reveals it. */
const PROBE_SIDES = [256];

/**
 * Accepts SVGs and all other formats, which are detected by their contents. With `part`, the size and the images are
 * those of the part. Rejects with an `ImageRefusal`.
 */
export async function drawInFrame(
  file: Blob,
  sides: readonly number[],
  fileName = 'The image',
  part?: ImagePart,
): Promise<DrawnFile> {
  const image = await identifyImage(file);
  if (image.type === UNKNOWN_MIME_TYPE) throw new ImageRefusal(fileName, 'unknown');
  const needsProbe = isSvg(image) && sides.length === 0;
  const request = { file: image, isDrawing: isSvg(image), sides: needsProbe ? PROBE_SIDES : sides, part };
  return guard(image, () => draw(request, fileName));
}

async function draw(request: FrameRequest, fileName: string): Promise<DrawnFile> {
  try {
    const { width, height, pictures: images } = await requestFromFrame<FrameResponse>(request);
    return { width, height, images: images.map(toFile) };
  } catch (error) {
    throw new ImageRefusal(fileName, isTimeout(error) ? 'endless' : error === 'too-large' ? error : 'damaged');
  }
}

export interface MarkupElement {
  /** Includes the namespace prefix, as in the text. */
  readonly name: string;
  readonly attributes: readonly (readonly [name: string, value: string])[];
  /** Elements and texts. */
  readonly children: readonly (MarkupElement | string)[];
}

/** Parses an SVG in a frame because even this may take forever. Rejects for invalid XML and after a timeout. */
export const parseMarkupInFrame = (markup: string): Promise<MarkupElement> =>
  requestFromFrame({ file: new Blob([markup]), isDrawing: true, sides: [], isMarkupWanted: true });

const toFile = ({ width, height, file, pixels }: FrameImage): Blob =>
  file ?? (pixels ? wrapPixels(pixels, width, height) : new Blob());

/** Removing the frame ends its process, whatever it is doing. */
function openFrame(): PoolWorker {
  const frame = document.createElement('iframe');
  frame.sandbox.add('allow-scripts');
  frame.inert = true;
  // SVGs may have a dark variant, but icons get the light one.
  frame.style.cssText = 'position:fixed;width:1px;height:1px;border:0;opacity:0;pointer-events:none;color-scheme:light';
  frame.srcdoc = `<!doctype html><meta name="color-scheme" content="light"><script>${FRAME_SCRIPT}</script><meta http-equiv="Content-Security-Policy" content="${FRAME_POLICY}"><body>`;
  const { port1, port2 } = new MessageChannel();
  frame.onload = () => frame.contentWindow?.postMessage(null, '*', [port2]);
  document.documentElement.append(frame);
  port1.start();
  const terminate = () => {
    port1.close();
    frame.remove();
  };
  return Object.assign(port1, { terminate });
}
