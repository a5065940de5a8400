/*
 * Checks uploads, export history and material lists through HTTP requests against one signed-in
 * service. The tests run in sequence on shared data: the first deletes its upload again, while the
 * second leaves its AI image behind. A test that adds or deletes materials may therefore change
 * what later ones find, such as the total that the last one expects.
 */
import { createHash } from 'node:crypto';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { TestClient } from './testing/client';
import { openSignedInService } from './testing/test-service';

const context = await openSignedInService();

const drawRed = () =>
  sharp({ create: { width: 8, height: 6, channels: 3, background: '#c33' } })
    .png()
    .toBuffer();

/**
 * Declares the file as a JPEG although drawRed makes a PNG. The expected type image/png thus shows
 * that the service goes by the bytes, not by the name or the declared type.
 */
async function upload(bytes: Buffer, fields: Record<string, string> = {}) {
  const form = new FormData();
  form.append('file', new File([new Uint8Array(bytes)], 'red.jpg', { type: 'image/jpeg' }));
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return context.client.post('/api/upload', form);
}

test('an upload is found by its hash, served to its owner only, and deleted together with its exports', async () => {
  const bytes = await drawRed();
  const fileHash = createHash('sha256').update(bytes).digest('hex');
  expect((await context.client.get(`/api/upload/by-hash?hash=${fileHash}`)).body).toEqual({ found: false });
  const { body } = await upload(bytes, { displayName: 'Red' });
  const image = body.image as { id: string; imageUrl: string };
  expect(body).toMatchObject({ cloudSynced: true, materialKind: 'uploaded', metadata: { fileHash } });
  expect(image).toMatchObject({ mimeType: 'image/png', width: 8, height: 6, displayName: 'Red', lastUsedAt: null });
  expect(image).not.toHaveProperty('prompt');
  expect((await context.client.get(`/api/upload/by-hash?hash=${fileHash}`)).body).toMatchObject({
    image: { id: image.id },
  });

  const served = await context.client.fetch('GET', image.imageUrl);
  // Compares the bytes, so a re-encoded copy of the same picture wouldn't pass.
  expect(Buffer.from(await served.arrayBuffer()).equals(bytes)).toBe(true);
  const otherClient = new TestClient(context.service.origin);
  await otherClient.signIn('free@glimbra.example');
  // Another account gets the status of a missing image, not one that says access is denied.
  expect((await otherClient.fetch('GET', image.imageUrl)).status).toBe(404);

  const entry = {
    exportId: 'export',
    displayName: 'Red icons',
    sourceImageId: image.id,
    previewImage: null,
    presets: ['ios'],
    selectedSizes: {},
    customSizes: {},
    processingOptions: { padding: 3 },
    iconCount: 4,
    processingOptionsVersion: '1',
    exportOptionsVersion: '1',
  };
  const { body: first } = await context.client.post('/api/history', entry);
  // Sending the same exportId again returns the first answer, and the check below finds the first
  // name still in place, so a repeated request neither adds nor renames an entry.
  expect((await context.client.post('/api/history', { ...entry, displayName: 'Again' })).body).toEqual(first);
  // A function because the newest entry is read twice, before and after the image is deleted.
  const readNewest = async () => ((await context.client.get('/api/history?limit=1')).body.generations as object[])[0];
  expect(await readNewest()).toMatchObject({ displayName: 'Red icons', sourceImage: { filename: 'red.jpg' } });
  expect((await context.client.request('DELETE', `/api/upload?id=${image.id}`)).status).toBe(200);
  expect((await context.client.request('DELETE', `/api/upload?id=${image.id}`)).status).toBe(404);
  // Another entry is the newest now, because the export went with its source image.
  expect(await readNewest()).not.toMatchObject({ displayName: 'Red icons' });
});

test('an AI image keeps its generation metadata, with the fields in a fixed order', async () => {
  // The keys are deliberately in another order than the service returns them.
  const generationMeta = JSON.stringify({ styles: ['flat'], subUsage: null, usage: 'app', userDescription: 'Red' });
  const details = { materialKind: 'ai', prompt: 'Red square', model: 'm', provider: 'desktop', generationMeta };
  const { body } = await upload(await drawRed(), details);
  expect(body.image).not.toHaveProperty('filename');
  // One matching word is enough, regardless of case: "SQUARE" finds "Red square" although
  // "nothing" isn't in the prompt.
  const { body: listed } = await context.client.get('/api/ai/generate?search=SQUARE%20nothing&limit=1');
  expect(listed).toMatchObject({ total: 1, images: [{ prompt: 'Red square', provider: 'desktop' }] });
  const [image] = listed.images as [{ generationMeta: object }];
  // Compares the text because an object comparison would ignore the order of the keys.
  expect(JSON.stringify(image.generationMeta)).toBe(
    '{"userDescription":"Red","usage":"app","subUsage":null,"styles":["flat"]}',
  );
});

test("refuses a file that isn't an image", async () => {
  // The helper still declares image/jpeg, so the refusal comes from the content.
  expect((await upload(Buffer.from('text'))).status).toBe(415);
});

test('the last used materials come first', async () => {
  // Using an old upload moves it ahead of the AI image, in a list that mixes both kinds.
  await context.client.post('/api/upload/use?id=up_pro_1');
  const { body } = await context.client.get('/api/materials/recent?limit=2');
  expect(body.materials).toMatchObject([{ id: 'up_pro_1', type: 'uploaded' }, { type: 'ai' }]);
});

test('a page past the end is empty, but has the correct total', async () => {
  expect((await context.client.get('/api/materials/all?offset=500')).body).toEqual({ materials: [], total: 96 });
});
