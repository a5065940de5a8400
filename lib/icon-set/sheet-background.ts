/** Pixels with a lower alpha belong to the background, as do those whose colour channels all exceed `LIGHT`. */
const CLEAR_ALPHA = 8;
const LIGHT = 242;

/** Makes the white background of a sheet's icons transparent, in place. */
export function removeSheetBackground(
  pixels: Uint8Array | Uint8ClampedArray,
  width: number,
  height: number,
  monochrome: boolean,
): void {
  if (monochrome) turnWhiteIntoClear(pixels);
  else clearFromBorder(pixels, width, height);
}

/** Turns all pixels black: the lighter a pixel was, the more transparent it becomes. */
function turnWhiteIntoClear(pixels: Uint8Array | Uint8ClampedArray): void {
  for (let offset = 0; offset < pixels.length; offset += 4) {
    const luminance =
      0.2126 * (pixels[offset] ?? 0) + 0.7152 * (pixels[offset + 1] ?? 0) + 0.0722 * (pixels[offset + 2] ?? 0);
    pixels[offset + 3] = Math.round((pixels[offset + 3] ?? 0) * (1 - luminance / 255));
    pixels[offset] = pixels[offset + 1] = pixels[offset + 2] = 0;
  }
}

/** Clears only the background around the icon because white areas inside a shape belong to it. */
function clearFromBorder(pixels: Uint8Array | Uint8ClampedArray, width: number, height: number): void {
  const queue = new Uint32Array(width * height);
  const visited = new Uint8Array(width * height);
  let end = 0;
  const visit = (pixel: number) => {
    if (visited[pixel]) return;
    visited[pixel] = 1;
    if (!isBackground(pixels, 4 * pixel)) return;
    pixels[4 * pixel + 3] = 0;
    queue[end++] = pixel;
  };
  for (let x = 0; x < width; x++) {
    visit(x);
    visit((height - 1) * width + x);
  }
  for (let y = 0; y < height; y++) {
    visit(y * width);
    visit(y * width + width - 1);
  }
  for (let next = 0; next < end; next++) {
    const pixel = queue[next] ?? 0;
    const x = pixel % width;
    if (x > 0) visit(pixel - 1);
    if (x < width - 1) visit(pixel + 1);
    if (pixel >= width) visit(pixel - width);
    if (pixel < (height - 1) * width) visit(pixel + width);
  }
}

function isBackground(pixels: Uint8Array | Uint8ClampedArray, offset: number): boolean {
  if ((pixels[offset + 3] ?? 0) < CLEAR_ALPHA) return true;
  return (pixels[offset] ?? 0) > LIGHT && (pixels[offset + 1] ?? 0) > LIGHT && (pixels[offset + 2] ?? 0) > LIGHT;
}
