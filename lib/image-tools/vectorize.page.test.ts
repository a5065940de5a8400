import { afterEach, expect, test, vi } from 'vitest';
import { paintArea, paintImage } from '@/lib/testing/test-images';
import { vectorizeImageBlob, vectorizeImageData } from './vectorize';

const load = async (url: string) => (await fetch(url)).blob();

afterEach(() => vi.restoreAllMocks());

test('reports when the tracer cannot be loaded, and loads it again once for all further calls', async () => {
  const image = await load(paintArea('red', 20, 10));
  const request = vi.spyOn(window, 'fetch').mockRejectedValueOnce(new Error('Offline'));
  await expect(vectorizeImageBlob(image)).rejects.toThrow('Offline');
  request.mockClear();
  const pixels = { data: new Uint8ClampedArray(16).fill(255), width: 2, height: 2 };
  const [{ svg, originalSize }, other] = await Promise.all([vectorizeImageBlob(image), vectorizeImageData(pixels)]);
  expect(request).toHaveBeenCalledOnce();
  expect(svg).toContain('fill="#FF0000"');
  expect([originalSize, other.originalSize]).toEqual([
    { width: 20, height: 10 },
    { width: 2, height: 2 },
  ]);
});

test("fails with the decoder's message for an invalid image, and stops tracing when its signal aborts", async () => {
  await expect(vectorizeImageBlob(new Blob(['?'], { type: 'image/png' }))).rejects.toThrow('could not be decoded');
  const noise = paintImage(1500, 1500, (context) => {
    for (let index = 0; index < 40_000; index++) {
      context.fillStyle = `hsl(${(index * 47) % 360} 80% ${(index * 13) % 100}%)`;
      context.fillRect((index * 7919) % 1500, (index * 104_729) % 1500, 9, 9);
    }
  });
  const controller = new AbortController();
  const running = vectorizeImageBlob(await load(noise), {}, controller.signal);
  setTimeout(() => controller.abort(new Error('Enough')), 50);
  await expect(running).rejects.toThrow('Enough');
  await expect(vectorizeImageBlob(await load(paintArea('blue')))).resolves.toHaveProperty('svg');
});
