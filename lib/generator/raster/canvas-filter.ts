type Context = OffscreenCanvasRenderingContext2D;

/**
 * Adds the `filter` of canvases, which Safari lacks. Without it, icons would be exported with hard shadows and without
 * colour adjustments. Supports what the renderer uses: `drawImage()` with blur, brightness, contrast and saturation.
 */
export function addMissingCanvasFilter(): void {
  const { prototype } = OffscreenCanvasRenderingContext2D;
  if (Reflect.has(prototype, 'filter')) return;
  const { save, restore, drawImage } = prototype;
  /** For each context the current filter, after those that `save()` has stored. */
  const filters = new WeakMap<Context, string[]>();
  const getFilters = (context: Context) => filters.get(context) ?? ['none'];

  Object.defineProperty(prototype, 'filter', {
    configurable: true,
    get(this: Context) {
      return getFilters(this).at(-1);
    },
    set(this: Context, filter: string) {
      filters.set(this, [...getFilters(this).slice(0, -1), filter]);
    },
  });
  prototype.save = function () {
    filters.set(this, [...getFilters(this), this.filter]);
    save.call(this);
  };
  prototype.restore = function () {
    if (getFilters(this).length > 1) filters.set(this, getFilters(this).slice(0, -1));
    restore.call(this);
  };
  prototype.drawImage = function (this: Context, ...image: unknown[]) {
    const draw = (context: Context, args: unknown[]) => Reflect.apply(drawImage, context, args);
    if (this.filter === 'none') return draw(this, image);
    const { width, height } = this.canvas;
    const layer = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!layer) throw new Error('Failed to get 2D context');
    layer.setTransform(this.getTransform());
    layer.imageSmoothingQuality = this.imageSmoothingQuality;
    draw(layer, image);
    const pixels = layer.getImageData(0, 0, width, height);
    for (const [, name, value = '', unit] of this.filter.matchAll(/([a-z]+)\(([\d.]+)(%?)/g)) {
      const amount = Number(value) / (unit ? 100 : 1);
      if (name === 'blur') blur(pixels, amount);
      else adjust(pixels, name, amount);
    }
    layer.putImageData(pixels, 0, 0);
    save.call(this);
    this.resetTransform();
    draw(this, [layer.canvas, 0, 0]);
    restore.call(this);
  } as Context['drawImage'];
}

function adjust({ data }: ImageData, name: string | undefined, amount: number): void {
  for (let i = 0; i < data.length; i += 4) {
    const [red, green, blue] = [data[i] ?? 0, data[i + 1] ?? 0, data[i + 2] ?? 0];
    const grey = name === 'saturate' ? 0.213 * red + 0.715 * green + 0.072 * blue : name === 'contrast' ? 127.5 : 0;
    data[i] = grey + (red - grey) * amount;
    data[i + 1] = grey + (green - grey) * amount;
    data[i + 2] = grey + (blue - grey) * amount;
  }
}

/** Three box blurs are close to a Gaussian one. */
function blur({ data, width, height }: ImageData, deviation: number): void {
  const size = Math.floor((deviation * 3 * Math.sqrt(2 * Math.PI)) / 4 + 0.5);
  if (size < 2) return;
  // Boxes of an even size are half a pixel off: the second makes up for the first, and the third is odd.
  const half = Math.floor(size / 2);
  const other = size % 2 ? half : half - 1;
  const boxes = [
    [half, other],
    [other, half],
    [half, half],
  ];
  const line = new Float32Array(Math.max(width, height));
  // Colours are weighted by their opacity.
  const values = Float32Array.from(data, (value, i) => (i % 4 === 3 ? value : (value * (data[i | 3] ?? 0)) / 255));
  const blurLine = (start: number, step: number, length: number) => {
    for (const [before = 0, after = 0] of boxes) {
      for (let i = 0; i < length; i++) line[i] = values[start + i * step] ?? 0;
      let sum = 0;
      for (let i = 0; i < after; i++) sum += line[i] ?? 0;
      for (let i = 0; i < length; i++) {
        if (i + after < length) sum += line[i + after] ?? 0;
        values[start + i * step] = sum / (before + after + 1);
        if (i >= before) sum -= line[i - before] ?? 0;
      }
    }
  };
  for (let channel = 0; channel < 4; channel++) {
    for (let y = 0; y < height; y++) blurLine(4 * y * width + channel, 4, width);
    for (let x = 0; x < width; x++) blurLine(4 * x + channel, 4 * width, height);
  }
  for (let i = 0; i < data.length; i++) {
    const alpha = values[i | 3] ?? 0;
    data[i] = i % 4 === 3 ? alpha : alpha && ((values[i] ?? 0) * 255) / alpha;
  }
}
