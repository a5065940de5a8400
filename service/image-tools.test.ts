/*
 * Tests the image tools through the HTTP API: editing, upscaling, segmenting, vectorizing and the
 * refusal of orders. A typical test uploads or names a source, posts an order to a queue, waits
 * for the job with `finish`, and then checks the lists or the pixels of the result. All tests
 * share one signed-in client, and some change the balance, hold jobs or raise the required version
 * through `context.service`. Such changes must not reach the next test, because the last one
 * counts from a fixed starting balance.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { finishJob, openSignedInService } from './testing/test-service';

const context = await openSignedInService();

const finish = (job: Readonly<Record<string, unknown>>) => finishJob(context.client, job);

/**
 * Wider than high, so that a quarter turn shows in the measured size. Each call gives a new
 * pipeline.
 */
const drawRed = () => sharp({ create: { width: 64, height: 48, channels: 3, background: '#c33' } });

/**
 * Returns the storage key of the upload. The file is called red.png even when the bytes are a JPEG
 * or an SVG, so its name does not tell the format.
 */
async function uploadTemporary(bytes: Buffer): Promise<string> {
  const form = new FormData();
  form.append('file', new File([new Uint8Array(bytes)], 'red.png'));
  form.append('temporary', 'true');
  return String((await context.client.post('/api/upload', form)).body.r2Key);
}

test('edits of an image form a set that starts with the original', async () => {
  const first = await context.client.post('/api/ai/edit-queue', { prompt: 'In blue', referenceImageId: 'up_pro_1' });
  const { editSetId } = first.body;
  expect(first.body).toMatchObject({ iterationIdx: 1, creditsReserved: expect.any(Number) });
  const blue = await finish(first.body);
  // Gives no `editSetId`: the set has to be found through the blue image, which is already part of
  // it.
  const failing = { prompt: 'In green #fail', referenceImageId: blue.id };
  expect((await context.client.post('/api/ai/edit-queue', failing)).body).toMatchObject({ editSetId, iterationIdx: 2 });
  const third = await context.client.post('/api/ai/edit-queue', {
    prompt: 'In red',
    referenceImageId: blue.id,
    editSetId,
  });
  await finish(third.body);
  const { body } = await context.client.get(`/api/ai/edit-set?editSetId=${editSetId}`);
  // The failed green edit is left out but keeps its number, so the indexes are 0, 1 and 3. The
  // last entry names the blue image as its source, not the original.
  expect(body.iterations).toEqual([
    expect.objectContaining({ id: 'up_pro_1', iterationIdx: 0, source: 'uploaded', prompt: null }),
    expect.objectContaining({ id: blue.id, iterationIdx: 1, source: 'ai', prompt: 'In blue' }),
    expect.objectContaining({ iterationIdx: 3, sourceImageUrl: blue.url }),
  ]);
});

test('an image that exists only on the device can be edited, upscaled and segmented by its local id', async () => {
  const key = await uploadTemporary(await drawRed().png().toBuffer());
  // The key supplies the pixels, while the local id links the results, so that history and layers
  // can later be looked up by `mat_1`.
  const source = { sourceImageId: 'mat_1', sourceImageR2Key: key };
  const edit = { prompt: 'In blue', referenceImageR2Key: key, sourceImageId: 'mat_1' };
  const { body: edited } = await context.client.post('/api/ai/edit-queue', edit);
  // The second edit joins the set of the first through the shared local id, without naming the
  // set.
  expect((await context.client.post('/api/ai/edit-queue', edit)).body).toMatchObject({
    editSetId: edited.editSetId,
    iterationIdx: 2,
  });

  const upscale = { ...source, scaleFactor: 'x2' };
  const large = await finish((await context.client.post('/api/ai/upscale-queue', upscale)).body);
  const { body: history } = await context.client.get('/api/ai/upscale-history?sourceImageId=mat_1');
  expect(history.upscales).toEqual([expect.objectContaining({ resultImageId: large.id, scaleFactor: 'x2' })]);
  // "2" and "x2" are the same factor, so the finished upscale is returned and nothing is reserved.
  const again = await context.client.post('/api/ai/upscale-queue', { ...source, scaleFactor: '2' });
  expect(again.body).toMatchObject({ existingUpscale: { resultImageId: large.id }, creditsReserved: 0 });
  // A deleted result must not be offered again, so the same order now has to produce a new image.
  await context.client.request('DELETE', `/api/ai/generate?id=${large.id}`);
  const afterDeletion = await context.client.post('/api/ai/upscale-queue', upscale);
  expect((await finish(afterDeletion.body)).id).not.toBe(large.id);

  const { body: segmented } = await context.client.post('/api/ai/segment-queue', { ...source, numLayers: 3 });
  await finish(segmented);
  const { body: layers } = await context.client.get('/api/ai/segment-set?sourceImageId=mat_1');
  expect(layers.set).toMatchObject({ id: segmented.setId, status: 'completed', numLayers: 3 });
  expect(layers.layers).toMatchObject([{ displayOrder: 0 }, { displayOrder: 1 }, { displayOrder: 2 }]);
});

test('photos are edited upright, and small SVGs with enough pixels for an icon', async () => {
  const measureEdit = async (bytes: Buffer) => {
    const order = { prompt: 'In blue', referenceImageR2Key: await uploadTemporary(bytes) };
    const { url } = await finish((await context.client.post('/api/ai/edit-queue', order)).body);
    return sharp(await (await context.client.fetch('GET', url)).arrayBuffer()).metadata();
  };
  // Orientation 6 tells viewers to turn the picture by 90 degrees. The stored 64 by 48 pixels are
  // therefore seen as 48 by 64, and the edit must have that size.
  const photo = await drawRed().jpeg().withMetadata({ orientation: 6 }).toBuffer();
  expect(await measureEdit(photo)).toMatchObject({ width: 48, height: 64 });
  // One size in pixels and one in a physical unit; 5 mm is about 19 pixels at 96 per inch. Both
  // must be drawn at 1024 instead of being enlarged from a tiny bitmap.
  for (const side of ['24', '5mm']) {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"><path d="M0 0h9v9z"/></svg>`;
    expect(await measureEdit(Buffer.from(svg))).toMatchObject({ width: 1024, height: 1024 });
  }
});

test('layers can be reordered, hidden and composited', async () => {
  const order = { prompt: 'Create a production-ready icon of a fox', userDescription: 'A fox' };
  const { id: sourceImageId, url: sourceUrl } = await finish((await context.client.post('/api/ai/queue', order)).body);
  const { body } = await context.client.post('/api/ai/segment-queue', { sourceImageId });
  await finish(body);
  const url = `/api/ai/segment-set?setId=${body.setId}`;
  const read = async () => (await context.client.get(url)).body.layers as { id: string; imageUrl: string }[];
  // Layers are listed from the bottom up, so the first one is the background of the stack.
  const [bottom, ...others] = await read();
  // Order 9 moves the bottom layer behind all others in the list. The unknown id must be skipped
  // without failing the request.
  const layerUpdates = [
    { layerId: bottom?.id, displayOrder: 9, isDeleted: true },
    { layerId: 'unknown', displayOrder: 1 },
  ];
  expect((await context.client.request('PATCH', url, { layerUpdates })).status).toBe(200);
  // A hidden layer is still listed, with its flag, so that it can be shown again.
  expect((await read()).at(-1)).toMatchObject({ id: bottom?.id, isDeleted: true });

  // Uses the order from before the update, because the bottom layer has to be the base on which
  // the others are placed.
  const layers = await Promise.all(
    [bottom, ...others].map(async (layer) => {
      const response = await context.client.fetch('GET', layer?.imageUrl ?? '');
      return Buffer.from(await response.arrayBuffer());
    }),
  );
  const whole = await sharp(layers[0])
    .composite(layers.slice(1).map((input) => ({ input })))
    .png()
    .toBuffer();
  const source = await (await context.client.fetch('GET', sourceUrl)).arrayBuffer();
  // Compares decoded pixels, since equal pictures can be compressed to different PNG bytes.
  // `ensureAlpha` gives both sides four channels, without which the buffers could differ in length
  // alone.
  const pixelsOf = (bytes: Buffer) => sharp(bytes).ensureAlpha().raw().toBuffer();
  // Zero means equal: the stacked layers must restore the source exactly, with no pixel lost or
  // changed.
  expect(Buffer.compare(await pixelsOf(whole), await pixelsOf(Buffer.from(source)))).toBe(0);

  const form = new FormData();
  form.append('image', new File([new Uint8Array(whole)], 'whole.png'));
  form.append('setId', String(body.setId));
  form.append('layerIds', JSON.stringify(others.map(({ id }) => id)));
  const { body: composite } = await context.client.post('/api/ai/segment-composite', form);
  // The name comes from `userDescription` of the first order, not from the longer prompt, and
  // survives segmenting and compositing.
  expect(composite.displayName, 'the name that the user knows').toBe('A fox');
  // Results are listed newest first, so a limit of 1 shows that the composite was stored as an
  // image of its own.
  expect((await context.client.get('/api/ai/results?limit=1')).body.results).toMatchObject([{ id: composite.imageId }]);
});

test('the shapes of a transparent image end up in different layers', async () => {
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><path fill="red" d="M0 0h9v9z"/><path fill="blue" d="M40 40h9v9z"/></svg>';
  const order = { sourceImageR2Key: await uploadTemporary(Buffer.from(svg)), numLayers: 2 };
  const { body } = await context.client.post('/api/ai/segment-queue', order);
  await finish(body);
  const { layers } = (await context.client.get(`/api/ai/segment-set?setId=${body.setId}`)).body;
  for (const { imageUrl } of layers as { imageUrl: string }[]) {
    const layer = sharp(await (await context.client.fetch('GET', imageUrl)).arrayBuffer());
    // Channel 3 is alpha. A maximum of 255 means that the layer has at least one opaque pixel, so
    // no layer may be just empty space.
    expect((await layer.stats()).channels[3]?.max).toBe(255);
  }
});

test('a vectorized image is an SVG under `ai-vectorized`', async () => {
  const { url } = await finish(
    (await context.client.post('/api/ai/vectorize-queue', { sourceImageId: 'ai_pro_1' })).body,
  );
  expect(url).toMatch(/^\/api\/static\/image\/ai-vectorized\/[\w-]+\.svg$/);
  // A request for a thumbnail must still return the vector file, not a bitmap.
  const response = await context.client.fetch('GET', `${url}?thumb=1`);
  expect(response.headers.get('content-type')).toBe('image/svg+xml');
  expect(await response.text()).toMatch(/^<svg [^>]+>(<rect [^>]+\/>)+<\/svg>$/);
});

const SOURCE = { sourceImageId: 'up_pro_1' };

// Each row has the end of the title, the queue, the order, the expected status and a part of the
// expected answer.
test.for<[string, string, object, number, object]>([
  ['without a prompt', 'queue', { prompt: ' ' }, 400, {}],
  ['for a retired model', 'queue', { prompt: 'A leaf', model: 'nanobanana' }, 400, {}],
  ['with an invalid icon set', 'queue', { prompt: 'Icons', iconSet: { version: 1 } }, 400, {}],
  ['when the price exceeds its limit', 'queue', { prompt: 'A leaf', maxCredits: 1 }, 409, { code: 'price_changed' }],
  [
    'for its price limit before checking the balance',
    'upscale-queue',
    { ...SOURCE, maxCredits: 0 },
    409,
    { requiredCredits: 5 },
  ],
  ['to edit a missing image', 'edit-queue', { prompt: 'Blue', referenceImageId: 'gone' }, 400, {}],
  ['to vectorize without an image', 'vectorize-queue', {}, 400, {}],
  ['with an unknown scale factor', 'upscale-queue', { ...SOURCE, scaleFactor: '7' }, 400, {}],
  [
    'that costs more than the balance',
    'vectorize-queue',
    SOURCE,
    402,
    { error: 'Insufficient credits', required: 0.25, current: 0.04 },
  ],
])('refuses an order %s', async ([, queue, body, status, expectedBody]) => {
  // The balance is set in hundredths of a credit: 4 is the 0.04 in the last row, too little for a
  // price of 0.25. It would not cover the upscale either, so the 409 there shows that the price
  // limit is checked first.
  context.service.setCredits({ credits: 4 });
  expect(await context.client.post(`/api/ai/${queue}`, body)).toMatchObject({ status, body: expectedBody });
  // A refused order must not reserve anything.
  expect((await context.client.get('/api/credits/balance')).body.credits).toBe(4);
});

test('refuses more than 20 images at once, and outdated versions of the application', async () => {
  // Held jobs keep running and so keep counting: twice 10 images reach the limit of 20, and a
  // single further one is refused.
  context.service.holdJobs({ hold: true });
  const order = { prompt: 'A leaf', numImages: 10 };
  await context.client.post('/api/ai/queue', order);
  await context.client.post('/api/ai/queue', order);
  expect(await context.client.post('/api/ai/queue', { prompt: 'A leaf' })).toMatchObject({
    status: 429,
    body: { maxConcurrentPredictions: 20 },
  });
  context.service.requireVersion({ minimumVersion: '1.0.1', announce: false });
  // The account is still at its limit of 20, so the 426 also shows that the version is checked
  // before the number of images.
  const refused = await context.client.post('/api/ai/queue', order);
  expect(refused).toMatchObject({
    status: 426,
    body: { code: 'desktop_update_required', minimumVersion: '1.0.1', downloadPath: '/download' },
  });
  expect(refused.headers.get('x-glimbra-desktop-minimum-version')).toBe('1.0.1');
  // With `announce: false`, the policy is enforced but not published, so this endpoint still
  // reports no minimum.
  expect((await context.client.get('/api/desktop/compatibility')).body).toEqual({
    schemaVersion: 1,
    minimumVersion: null,
  });
});

test.each([
  ['queue', { prompt: 'A rocket' }],
  ['edit-queue', { prompt: 'In blue', referenceImageId: 'up_pro_1' }],
  ['vectorize-queue', { sourceImageId: 'up_pro_1' }],
  ['upscale-queue', { sourceImageId: 'up_pro_1' }],
  ['segment-queue', { sourceImageId: 'up_pro_1' }],
])('an order at /api/ai/%s never exceeds its price limit, and a repeated one costs nothing', async (path, order) => {
  // Every order of the test has the same `requestId`, which is what makes the later ones
  // repetitions.
  const send = (more: object) => context.client.post(`/api/ai/${path}`, { ...order, requestId: 'once', ...more });
  // A refusal must not use up the id, because the next order with it has to go through.
  expect(await send({ maxCredits: 0 })).toMatchObject({ status: 409, body: { code: 'price_changed' } });
  // The order takes effect before the 502 replaces its answer, as when a reply is lost on the way.
  // The client cannot know that it has already paid.
  context.service.answerNext({ path: `/api/ai/${path}`, status: 502, afterEffect: true });
  expect((await send({})).status).toBe(502);
  const { body: first } = await send({});
  // The id alone decides: even with another prompt, the answer is that of the first order.
  expect(await send({ prompt: 'Other words' })).toMatchObject({ body: first });
  const { body: balance } = await context.client.get('/api/credits/balance');
  expect(balance.credits).toBe(first.creditsRemaining);
  // The balance counts hundredths and the reservation whole credits, hence the factor. If 5
  // credits were reserved, 49,500 must be left; a second charge would leave 49,000.
  expect(50_000 - Number(balance.credits)).toBe(Number(first.creditsReserved) * 100);
});
