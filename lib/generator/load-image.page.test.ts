import { afterEach, describe, expect, test, vi } from 'vitest';
import { paintArea, readPixels } from '../testing/test-images';
import { loadImageAsDataUrl, loadRenderSource, setStoredImageLoader } from './load-image';

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><title>Ü</title></svg>';
const SVG_DATA_URL = `data:image/svg+xml;base64,${btoa(unescape(encodeURIComponent(SVG)))}`;
const PNG = paintArea('red', 3, 2);

const readFile = async (url: string) => (await fetch(url)).blob();

/** Mocks the response for one URL. */
function serve(url: string, body: BodyInit, init: ResponseInit): void {
  const load = globalThis.fetch;
  vi.stubGlobal('fetch', async (requestedUrl: string) =>
    requestedUrl === url ? new Response(body, init) : load(requestedUrl),
  );
}

afterEach(() => {
  vi.unstubAllGlobals();
  setStoredImageLoader(async () => null);
});

describe('files', () => {
  test.each([
    ['by their type', new File([SVG], 'icon', { type: 'image/svg+xml' })],
    ['by their extension', new File([SVG], 'ICON.SVG')],
  ])('are recognised as SVG %s', async (_how, file) => {
    expect(await loadImageAsDataUrl(file)).toBe(SVG_DATA_URL);
  });

  test('of other types keep their bytes and type', async () => {
    const file = new File([await readFile(PNG)], 'icon.png', { type: 'image/png' });
    expect(await loadImageAsDataUrl(file)).toBe(PNG);
  });
});

describe('URLs', () => {
  test('that are data URLs are used as they are', async () => {
    expect(await loadImageAsDataUrl('data:,anything')).toBe('data:,anything');
  });

  test.each([
    ['their extension', '/icons/Mark.SVG?size=3', 'text/plain'],
    ['their folder', '/api/ai-vectorized/7', 'text/plain'],
    ['their bytes', '/api/static/image/7', 'image/svg+xml'],
  ])('are recognised as SVG by %s', async (_how, url, type) => {
    serve(url, SVG, { headers: { 'content-type': type } });
    expect(await loadImageAsDataUrl(url)).toBe(SVG_DATA_URL);
  });

  test('of other images become PNG data URLs at the same size', async () => {
    const jpeg = document.createElement('canvas');
    jpeg.width = 30;
    jpeg.height = 20;
    const url = await loadImageAsDataUrl(URL.createObjectURL(await readFile(jpeg.toDataURL('image/jpeg'))));
    expect(url).toMatch(/^data:image\/png;base64,/);
    expect(await readPixels(await readFile(url))).toMatchObject({ width: 30, height: 20 });
  });

  test('of stored images are read by the registered loader', async () => {
    const image = await readFile(PNG);
    setStoredImageLoader(async (url) => (url === 'glimbra-local://material/7' ? image : null));
    expect(await loadImageAsDataUrl('glimbra-local://material/7')).toBe(PNG);
  });

  test('that cannot be loaded fail with a message', async () => {
    serve('/gone.svg', '', { status: 404, statusText: 'Not Found' });
    await expect(loadImageAsDataUrl('/gone.svg')).rejects.toThrow('Failed to fetch SVG: Not Found');
    await expect(loadImageAsDataUrl('/nothing-here.png')).rejects.toThrow('Failed to load image');
  });
});

test('photos are passed to renderers as files, without a conversion', async () => {
  const photo = await readFile(PNG);
  const url = URL.createObjectURL(new Blob([photo]));
  const source = await loadRenderSource(url);
  URL.revokeObjectURL(url);
  expect(await readFile(source)).toMatchObject({ size: photo.size, type: 'image/png' });
});
