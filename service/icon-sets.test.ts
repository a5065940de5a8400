/*
 * Tests icon sets through the HTTP API: sheets are ordered, their jobs awaited, and the results
 * read back from the list or as image files. All tests share one signed-in client. They reuse ids
 * such as `set_1` and expect exact lists and totals, so they hold only if no sheets of another
 * test are left.
 */
import sharp from 'sharp';
import { describe, expect, test } from 'vitest';
import { finishJob, LONG_TIMEOUT, openSignedInService } from './testing/test-service';

const context = await openSignedInService('system@glimbra.example');

type Sheet = {
  id: string;
  url: string;
  displayName: string | null;
  generationMeta: { iconSet: Record<string, unknown> };
};

const sheetSpec = (icons: string[], more: object = {}) => ({
  version: 1,
  name: 'Tools',
  icons,
  appearance: 'monochrome',
  ...more,
});

/**
 * Asks for four images but expects one prediction, because a sheet is a single image however many
 * icons it has.
 */
async function order(iconSet: object) {
  const { body } = await context.client.post('/api/ai/queue', { prompt: 'Icons', numImages: 4, iconSet });
  expect(body.predictionIds).toHaveLength(1);
  return finishJob(context.client, body);
}

/**
 * `query` is appended to an existing query string, so it has to start with `&`.
 */
async function list(query = ''): Promise<Sheet[]> {
  return (await context.client.get(`/api/ai/results?workspace=iconset${query}`)).body.results as Sheet[];
}

describe('a revision', () => {
  const iconsOf = (sheets: Sheet[]) => sheets.map(({ generationMeta }) => generationMeta.iconSet.icons);
  // `offset` is the place of the sheet's first icon in the whole set, and `total` the number of
  // icons in that set.
  const batch = (id: string, offset: number, total: number) => ({ batch: { id, offset, total } });

  // Builds a set of three icons from three sheets: sun and moon at 0, star at 2, and a cloud that
  // replaces the moon, which is cell 1 of the first sheet. Only the star sheet is renamed, yet the
  // name is expected on the whole set.
  async function orderSet() {
    const first = await order(sheetSpec(['sun', 'moon'], batch('set_1', 0, 3)));
    const second = await order(sheetSpec(['star'], batch('set_1', 2, 3)));
    const replacement = { replacement: { sourceId: first.id, index: 1 } };
    await order(sheetSpec(['cloud'], { ...batch('set_1', 1, 3), ...replacement }));
    await context.client.post('/api/materials/rename', {
      materialId: second.id,
      materialType: 'ai',
      displayName: 'Sky',
    });
    return { first, second };
  }

  test('that adds icons copies the existing sheets, but only once', async () => {
    const { first } = await orderSet();
    const revision = { revision: { setId: 'set_1', sourceId: first.id, kind: 'append' } };
    await order(sheetSpec(['rain'], { ...batch('set_2', 3, 5), ...revision }));
    // Repeats the revision of the order before. If it copied again, the set would have eight
    // sheets instead of five.
    await order(sheetSpec(['snowflake'], { ...batch('set_2', 4, 5), ...revision }));
    const sheets = await list('&collection=set_2');
    expect(iconsOf(sheets)).toEqual([['snowflake'], ['rain'], ['cloud'], ['star'], ['sun', 'moon']]);
    expect(new Set(sheets.map(({ displayName }) => displayName))).toEqual(new Set(['Sky']));
    // The copied cloud has to fit its new set: the total grows from 3 to 5, and its source is the
    // copy of the first sheet, not the original.
    expect(sheets[2]?.generationMeta.iconSet).toMatchObject({
      batch: { id: 'set_2', offset: 1, total: 5 },
      replacement: { sourceId: sheets[4]?.id, index: 1 },
    });
    // The cloud has offset 1, but as a replacement it is not found as the sheet at that offset.
    expect(iconsOf(await list('&collection=set_2&batchOffset=1'))).toEqual([]);
    expect(await list('&collection=set_1')).toHaveLength(3);
  });

  test('of one sheet copies neither that sheet nor replacements of its icons', async () => {
    const { first } = await orderSet();
    const revision = { revision: { setId: 'set_1', sourceId: first.id, kind: 'batch' } };
    await order(sheetSpec(['sunrise', 'sunset'], { ...batch('set_2', 0, 3), ...revision }));
    // The cloud is missing because it replaced an icon of the sheet that is being redone. Only the
    // star is copied.
    expect(iconsOf(await list('&collection=set_2'))).toEqual([['sunrise', 'sunset'], ['star']]);
  });
});

test('edits are merged by cell and by field', async () => {
  const { id: materialId } = await order(sheetSpec(['sun', 'moon']));
  const edit = (edits: object) => context.client.post('/api/iconset/items', { materialId, edits });
  await edit({ 0: { name: 'day' }, 1: { deleted: true } });
  // Cell 0 keeps its name from the first request, and cell 1 stays deleted although the second
  // request does not mention it.
  expect((await edit({ 0: { deleted: true } })).body).toMatchObject({
    generationMeta: { iconSet: { edits: { 0: { name: 'day', deleted: true }, 1: { deleted: true } } } },
  });
  // The sheet has two icons, so cell 2 does not exist.
  expect((await edit({ 2: { deleted: true } })).status).toBe(400);
  expect((await context.client.get('/api/iconset/items?materialId=gone')).body.error).toBe('Iconset not found');
});

test('only deleted sheets are reported as removed', async () => {
  const { id } = await order(sheetSpec(['sun']));
  const { id: kept } = await order(sheetSpec(['moon']));
  await context.client.request('DELETE', `/api/ai/generate?id=${id}`);
  // `%2C` is an encoded comma. The unknown id must appear in neither list, since it was never
  // deleted.
  const { body } = await context.client.get(`/api/ai/results?workspace=iconset&checkIds=${id}%2C${kept}%2Cunknown`);
  expect(body).toMatchObject({ removedIds: [id], checkedMaterials: [{ id: kept }], pagination: { total: 1 } });
});

test('a failed sheet stays listed until it is ordered again', async () => {
  const spec = sheetSpec(['sun'], { batch: { id: 'set_1', offset: 0, total: 1 } });
  const { body } = await context.client.post('/api/ai/queue', { prompt: 'Icons #block', iconSet: spec });
  const failed = async () => (await context.client.get('/api/ai/results?workspace=iconset')).body.failedJobs;
  await expect
    .poll(failed, LONG_TIMEOUT)
    .toEqual([{ jobId: body.jobId, numImages: 1, errorMessage: expect.stringMatching(/./) }]);
  // Without the workspace, the list does not report failures of icon sets.
  expect((await context.client.get('/api/ai/results')).body).toMatchObject({ failedJobs: [], activePredictions: [] });
  // The same batch id and offset mark this as the same sheet, which clears the failure.
  await order(spec);
  expect(await failed()).toEqual([]);
});

test('a cursor stays valid when sheets are added', async () => {
  for (const icon of ['sun', 'moon', 'star']) await order(sheetSpec([icon]));
  const { body } = await context.client.get('/api/ai/results?workspace=iconset&limit=1&includeJobs=false');
  expect(body).not.toHaveProperty('failedJobs');
  const { nextCursor } = body.pagination as { nextCursor: string };
  await order(sheetSpec(['cloud']));
  // The first page held the star, the newest sheet. The cloud then moved everything back by one,
  // so a cursor that merely counted sheets would return the star again.
  const [next] = await list(`&limit=1&cursor=${nextCursor}`);
  expect(next?.generationMeta.iconSet.icons).toEqual(['moon']);
});

test.for<[string, object, string, object]>([
  ['a sheet of icons as a PNG', {}, 'image/png', { width: 1024, height: 1024 }],
  ['a vector icon as an SVG', { outputFormat: 'svg' }, 'image/svg+xml', { width: 24 }],
  [
    'an animated icon as a GIF',
    { animation: { icons: ['sun'], prompt: 'Swing', frameCount: 4, frameDurationMs: 80 } },
    'image/gif',
    { pages: 4, loop: 0, delay: [80, 80, 80, 80], width: 256 },
  ],
])('draws %s', async ([, more, type, details]) => {
  const { url } = await order(sheetSpec(['sun'], more));
  const response = await context.client.fetch('GET', url);
  expect(response.headers.get('content-type')).toBe(type);
  // Compares just the listed properties. The GIF needs four frames of 80 ms each, and `loop: 0`
  // means that it repeats forever.
  expect(await sharp(Buffer.from(await response.arrayBuffer())).metadata()).toMatchObject(details);
});
