// Conflicts and failures between two devices and the service, which the sync resolves by itself.
import { afterEach, expect, test, vi } from 'vitest';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { openTestService } from '@/service/testing/test-service';
import { copyToCloud } from '../materials/copy-to-cloud';
import { signIn } from '../testing/hosted-page';
import { OPTION_VERSIONS } from './option-versions';
import { Device, EMPTY_ACCOUNT, FREE_ACCOUNT, inspectCloud } from './testing/device';

const service = await openTestService();
afterEach(async () => {
  vi.useRealTimers();
  await endTestHosts();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const countDeletions = () => service.requests().filter(({ method }) => method === 'DELETE').length;

test("an image deleted after its upload's response was lost stays deleted, but can be imported again", async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const [desk, laptop] = [await Device.start(service), await Device.start(service)];
  desk.page.enter();
  const boat = await desk.importImage('boat');
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (async (input, options) => {
    const response = await fetch(input, options);
    if (String(input).endsWith('/api/upload')) throw new TypeError('fetch failed');
    return response;
  }) satisfies typeof fetch);
  await copyToCloud([boat]);
  vi.stubGlobal('fetch', fetch);
  expect((await inspectCloud(service)).images).toEqual(['boat']);
  await desk.bridge.materials.delete(boat.id);
  expect(await desk.sync()).toMatchObject({ phase: 'complete', materials: { failed: 0 } });
  expect([await desk.names(), (await inspectCloud(service)).images]).toEqual([[], []]);
  await laptop.sync();
  expect(await laptop.names()).toEqual([]);

  // Ten minutes later, another device imports the same image.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
  await laptop.importImage('boat');
  await laptop.sync();
  await desk.sync();
  expect([await desk.names(), (await inspectCloud(service)).images]).toEqual([['boat'], ['boat']]);
});

test('an image deleted during its upload is also deleted in the cloud, without another change', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const desk = await Device.start(service);
  desk.page.enter();
  const boat = await desk.importImage('boat');
  const path = '/api/upload';
  service.delay({ path, ms: 300 });
  const upload = copyToCloud([boat]);
  await vi.waitFor(() => expect(service.requests({ path })).toHaveLength(1), 5000);
  await desk.bridge.materials.delete(boat.id);
  await upload;
  await vi.waitFor(() => expect(countDeletions()).toBe(1), 5000);
  expect((await inspectCloud(service)).images).toEqual([]);
});

test('a deletion of an image that the service no longer has is sent once', async () => {
  const desk = await Device.start(service, EMPTY_ACCOUNT);
  await desk.sync();
  const [first] = await desk.bridge.materials.list();
  const { client } = await inspectCloud(service, EMPTY_ACCOUNT);
  await client.request('DELETE', `/api/upload?id=${first?.remoteId}`);
  await desk.bridge.materials.delete(first?.id ?? '');
  const countBefore = countDeletions();
  for (let run = 0; run < 2; run++) expect(await desk.sync()).toMatchObject({ phase: 'complete' });
  expect(countDeletions()).toBe(countBefore + 1);
});

test('a second rename is also sent if it happens while the first is being sent', async () => {
  const desk = await Device.start(service);
  const boat = await desk.importImage('boat');
  await desk.sync();
  await desk.bridge.materials.rename(boat.id, 'Ship');
  const path = '/api/materials/rename';
  service.delay({ path, ms: 300 });
  const run = desk.sync();
  await vi.waitFor(() => expect(service.requests({ path })).toHaveLength(1), 5000);
  await desk.bridge.materials.rename(boat.id, 'Ark');
  await run;
  expect((await inspectCloud(service)).images).toEqual(['Ark']);
  expect(await desk.bridge.sync.listJobs('')).toEqual([]);
});

test('hundreds of deletions reach the cloud in one run', async () => {
  const desk = await Device.start(service);
  const deletion = (index: number) => ({ kind: 'material-delete', remoteId: `gone_${index}`, payload: {} });
  for (let index = 0; index < 620; index++) await desk.bridge.sync.recordJob(deletion(index));
  await desk.sync();
  expect(await desk.bridge.sync.listJobs('failed')).toEqual([]);
});

test('an image that a deletion moves to an earlier page of the list arrives in the same run', async () => {
  const [desk, laptop] = [await Device.start(service, EMPTY_ACCOUNT), await Device.start(service, EMPTY_ACCOUNT)];
  for (let index = 0; index < 52; index++) await desk.importImage(`boat ${index}`);
  await desk.sync();
  const { client } = await inspectCloud(service, EMPTY_ACCOUNT);
  const listIds = async () => {
    const { body } = await client.get('/api/materials/all?limit=100');
    return (body.materials as { id: string }[]).map(({ id }) => id);
  };
  const [newest] = await listIds();
  const run = laptop.sync();
  await vi.waitFor(async () => expect(await laptop.names()).not.toEqual([]), 5000);
  await client.request('DELETE', `/api/upload?id=${newest}`);
  await run;
  const arrived = (await laptop.bridge.materials.list()).map(({ remoteId }) => remoteId);
  expect(arrived).toEqual(expect.arrayContaining(await listIds()));
});

test('exports whose image was deleted, and images without a file, are skipped and not counted as failed', async () => {
  const [desk, laptop] = [await Device.start(service), await Device.start(service)];
  const boat = await desk.importImage('boat');
  await desk.importImage('tree');
  await desk.exportIcons(boat);
  await desk.sync();
  const { client } = await inspectCloud(service);
  const { remoteId } = await desk.bridge.materials.list({ id: boat.id }).then(([stored]) => stored ?? boat);
  await client.request('DELETE', `/api/upload?id=${remoteId}`);
  await client.post('/api/history', {
    exportId: 'export_2',
    sourceImageId: remoteId,
    displayName: 'Orphan',
    presets: [],
    selectedSizes: {},
    customSizes: {},
    processingOptions: {},
    iconCount: 0,
    ...OPTION_VERSIONS,
  });
  const [tree] = (await client.get('/api/materials/all')).body.materials as { imageUrl: string }[];
  service.answerNext({ path: tree?.imageUrl ?? '', status: 404 });
  expect(await laptop.sync()).toMatchObject({
    phase: 'complete',
    materials: { failed: 0, skipped: 1 },
    history: { failed: 0, skipped: 1 },
  });
  expect(await laptop.bridge.sync.listJobs('')).toEqual([]);
});

test('an export is linked again to its image after a repair of the database', async () => {
  const desk = await Device.start(service);
  await desk.exportIcons(await desk.importImage('boat'));
  await desk.sync();
  desk.page.host.store?.db.exec('DELETE FROM materials');
  await desk.sync();
  const [boat] = await desk.bridge.materials.list();
  expect(await desk.bridge.history.list()).toMatchObject([{ snapshot: { currentSourceImageId: boat?.id } }]);
});

test('a failed run is repeated three times, unless the sync is paused', async () => {
  const desk = await Device.start(service);
  desk.page.enter();
  const path = '/api/materials/all';
  const runs = () => service.requests({ path }).length;
  service.answerNext({ path, status: 503, times: 99 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const setTimer = vi.spyOn(globalThis, 'setTimeout');
  const ends = vi.fn();
  desk.manager.subscribe(({ type }) => type === 'error' && ends());
  await desk.manager.startFullSync();
  const pauses = [30, 120, 300];
  for (const [index, seconds] of pauses.entries()) {
    const before = runs();
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 100);
    expect(runs()).toBe(before);
    await vi.advanceTimersByTimeAsync(100);
    await vi.waitFor(() => {
      expect(ends).toHaveBeenCalledTimes(index + 2);
      const next = pauses[index + 1];
      if (next) expect(setTimer).toHaveBeenCalledWith(expect.any(Function), next * 1000);
    });
  }
  setTimer.mockRestore(); // `afterEach` restores the real timers
  const all = runs();
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(runs()).toBe(all);
  await desk.manager.startFullSync();
  await desk.manager.pause();
  const paused = runs();
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(runs()).toBe(paused);
});

test('a new sign-in by the same user starts another sync', async () => {
  const desk = await Device.start(service, FREE_ACCOUNT);
  desk.page.enter();
  const path = '/api/materials/all';
  desk.manager.startStartupSync('ada');
  await vi.waitFor(() => expect(service.requests({ path }).length).toBeGreaterThan(0), 10_000);
  await vi.waitFor(async () => expect(await desk.manager.getState()).toMatchObject({ phase: 'complete' }), 10_000);
  await desk.bridge.app.signOut();
  await signIn(desk.page.host, service, FREE_ACCOUNT);
  const before = service.requests({ path }).length;
  desk.manager.startStartupSync('ada');
  await vi.waitFor(() => expect(service.requests({ path }).length).toBeGreaterThan(before), 10_000);
});
