import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { FakeHost } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleResponse } from '@/desktop/bridge/testing/samples.page';
import { freezeClock } from '@/lib/testing/freeze-clock';
import { paintArea, paintImage, readPixels } from '@/lib/testing/test-images';
import { useCreditsStore } from '@/stores/credits';
import { useSessionStore } from '@/stores/session';
import type { SegmentDialogProps } from '../dialog-props';
import { type JobPage, JobPageFrame, openJobPage } from '../testing/job-page';
import { SegmentDialog } from './SegmentDialog';

const SET = 'GET /api/ai/segment-set';
const QUEUE = 'POST /api/ai/segment-queue';
const NO_CONNECTION = 'No connection to Glimbra. Please check your network and try again.';

/** A layer in one colour. Stacked, the layers show three bands. */
const band = (color: string, row: number) =>
  paintImage(60, 30, (context) => {
    context.fillStyle = color;
    context.fillRect(0, 10 * row, 60, 30 - 10 * row);
  });
const layers = ['#f00', '#0f0', '#00f'].map((color, index) => ({
  id: `layer-${index}`,
  layerIdx: index,
  displayOrder: index,
  imageUrl: band(color, index),
  imageR2Key: `key-${index}`,
  isDeleted: false,
}));
const sampleSet = (fields: object = {}, layerRecords: readonly object[] = layers) =>
  sampleResponse({
    set: {
      id: 'set',
      status: 'completed',
      predictionId: 'mine',
      jobId: 'job',
      numLayers: 4,
      lastError: null,
      ...fields,
    },
    layers: layerRecords,
  });

const spies = { onOpenChange: vi.fn(), onOpenCreditsDialog: vi.fn(), onSaveComplete: vi.fn() };
const log = vi.fn();

beforeEach(() => {
  for (const spy of [...Object.values(spies), log]) spy.mockReset();
  for (const method of ['error', 'warn', 'debug'] as const) vi.spyOn(console, method).mockImplementation(log);
});
afterEach(() => {
  vi.restoreAllMocks();
  useSessionStore.getState().reset();
  useCreditsStore.getState().reset();
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const shown = (text: string) => expect.element(page.getByText(text, { exact: true }).first()).toBeVisible();
const listLayers = () =>
  page
    .getByRole('button', { name: /^Layer \d$/ })
    .elements()
    .map(({ textContent }) => textContent);
const countSubscriptions = (host: FakeHost) => host.calls('aiJobs.subscribe').length;

function openService(isConnected = true): JobPage {
  const jobPage = openJobPage(isConnected);
  jobPage.routes.set(QUEUE, sampleResponse({ setId: 'set', jobId: 'job', predictionId: 'mine' }));
  jobPage.routes.set('PATCH /api/ai/segment-set', sampleResponse({}));
  return jobPage;
}

const dialog = (props: Partial<SegmentDialogProps> = {}) => (
  <SegmentDialog
    open
    sourceImageUrl={paintArea('#c03')}
    sourceImageId="up_1"
    sourceImageR2Key="key"
    sourceType="uploaded"
    existingSetId={null}
    {...spies}
    {...props}
  />
);
const openDialog = (props?: Partial<SegmentDialogProps>) => render(dialog(props), { wrapper: JobPageFrame });

test('an image is segmented, and its layers appear as soon as they exist', async () => {
  const { host, routes, readSent, sendJobEnd, listRequests } = openService();
  await openDialog();
  await button('Segment Image').click();
  await expect.poll(() => countSubscriptions(host)).toBe(1);
  expect(readSent(QUEUE)).toEqual({
    sourceImageId: 'up_1',
    sourceImageR2Key: 'key',
    sourceType: 'uploaded',
    numLayers: 4,
    model: 'qwen-image-layered',
    maxCredits: 175,
    requestId: expect.any(String),
  });
  await shown('Segmenting image...');
  routes.set(SET, sampleSet());
  const requestsBefore = listRequests().length;
  sendJobEnd('other', { status: 'failed' });
  sendJobEnd('mine', { status: 'completed' });
  sendJobEnd('mine', { status: 'completed' });
  await expect.poll(listLayers).toEqual(['Layer 1', 'Layer 2', 'Layer 3']);
  expect(listRequests().slice(requestsBefore)).toEqual([SET]);
});

test('repeated clicks that continue when the layers appear do not save them', async () => {
  const { host, routes, sendJobEnd, listRequests } = openService();
  await openDialog();
  await button('Segment Image').click();
  await expect.poll(() => countSubscriptions(host)).toBe(1);
  routes.set(SET, sampleSet());
  freezeClock();
  await button('Segmenting image...').click({ force: true });
  sendJobEnd('mine', { status: 'completed' });
  await button('Save as New Material').click();
  vi.advanceTimersByTime(1000);
  await expect.element(button('Save as New Material')).toBeEnabled();
  expect(listRequests()).not.toContain('POST /api/ai/segment-composite');
  await button('Save as New Material').click();
  await expect.poll(listRequests).toContain('POST /api/ai/segment-composite');
});

test('layers are rearranged, and the visible ones are saved in their new order', async () => {
  const { host, routes, readSent } = openService();
  routes.set(SET, sampleSet());
  routes.set(
    'POST /api/ai/segment-composite',
    sampleResponse({ imageId: 'ai_9', imageUrl: '/api/static/image/9.png', displayName: 'Flag' }),
  );
  routes.set('GET /api/static/image/9.png', sampleResponse('png'));
  await openDialog();
  await page.getByRole('button', { name: 'Hide layer' }).first().click();
  (page.getByRole('button', { name: 'Layer 3' }).element() as HTMLElement).focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect(listLayers()).toEqual(['Layer 1', 'Layer 3', 'Layer 2']);
  await expect
    .poll(() => readSent('PATCH /api/ai/segment-set'))
    .toEqual({
      layerUpdates: [
        { layerId: 'layer-0', displayOrder: 0, isDeleted: true },
        { layerId: 'layer-2', displayOrder: 1, isDeleted: false },
        { layerId: 'layer-1', displayOrder: 2, isDeleted: false },
      ],
    });
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(listLayers()).toEqual(['Layer 1', 'Layer 2', 'Layer 3']);
  await button('Redo (Ctrl+Shift+Z)').click();

  await button('Save as New Material').click();
  await vi.waitFor(() => expect(spies.onOpenChange).toHaveBeenCalledExactlyOnceWith(false));
  expect(spies.onSaveComplete).toHaveBeenCalledExactlyOnceWith('glimbra-local://material/mat_9', 'mat_9', 'Flag');
  const sent = host.calls('api.request').find(([{ url }]) => url === '/api/ai/segment-composite')?.[0].body;
  const fields = sent?.kind === 'formData' ? sent.fields : [];
  expect(fields.slice(1)).toMatchObject([{ value: 'set' }, { value: '["layer-2","layer-1"]' }]);
  const savedImage = await readPixels(new Blob(fields[0]?.kind === 'file' ? [new Uint8Array(fields[0].data)] : []));
  expect([savedImage.width, savedImage.at(5, 5)[3], savedImage.at(5, 15), savedImage.at(5, 25)]).toEqual([
    60,
    0,
    [0, 255, 0, 255],
    [0, 255, 0, 255],
  ]);
});

test('an image is saved, but not selected, when the dialog closes in the meantime', async () => {
  const { host, routes } = openService();
  routes.set(SET, sampleSet());
  const { promise, resolve } = Promise.withResolvers<void>();
  routes.set('POST /api/ai/segment-composite', async () => {
    await promise;
    return sampleResponse({ imageId: 'ai_9', imageUrl: '/api/static/image/9.png' });
  });
  routes.set('GET /api/static/image/9.png', sampleResponse('png'));
  const { rerender } = await openDialog();
  await button('Save as New Material').click();
  await rerender(<p>Closed</p>);
  resolve();
  await expect.poll(() => host.calls('sync.importRemoteMaterial').length).toBe(1);
  await shown('Saved as new material');
  expect([spies.onOpenChange.mock.calls, spies.onSaveComplete.mock.calls]).toEqual([[], []]);
});

test('nothing is saved while a layer cannot be loaded', async () => {
  const { routes, listRequests } = openService();
  routes.set(SET, sampleSet({}, [layers[0] ?? {}, { ...layers[1], imageUrl: 'data:image/png,broken' }]));
  await openDialog();
  await button('Save as New Material').click();
  await shown('Failed to save');
  expect(listRequests()).not.toContain('POST /api/ai/segment-composite');
});

test('the preview appears as soon as all layers can be loaded', async () => {
  const { routes } = openService();
  const imageUrl = '/api/static/image/2.svg';
  routes.set(SET, sampleSet({}, [layers[0] ?? {}, { ...layers[1], imageUrl }]));
  freezeClock();
  await openDialog();
  await expect.poll(() => log.mock.calls.flat()).toContain('Failed to render composite preview:');
  const green = '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="30" style="background:#0f0"/>';
  routes.set(`GET ${imageUrl}`, { ...sampleResponse(green), headers: { 'content-type': 'image/svg+xml' } });
  const readCorner = async () => {
    vi.advanceTimersByTime(5000); // each time, as the first retry may share a request that was sent too early
    return (await readPixels(document.querySelector('canvas') ?? new Blob())).at(5, 5);
  };
  await expect.poll(readCorner).toEqual([0, 255, 0, 255]);
});

test('a running job is followed when the dialog opens again, even without a socket', async () => {
  const { routes, listRequests } = openService(false);
  routes.set(SET, sampleSet({ status: 'processing' }, []));
  await openDialog({ existingSetId: 'set' });
  await shown('Segmenting image...');
  routes.set(SET, sampleSet());
  const ended = { predictionId: 'mine', jobId: 'job', status: 'completed', imageId: 'set' };
  routes.set('GET /api/ai/predictions', sampleResponse({ predictions: [ended] }));
  await expect.poll(listLayers).toHaveLength(3);
  expect(listRequests()).not.toContain(QUEUE);
});

test('after reopening, the dialog waits for the new layers instead of showing the older ones', async () => {
  const { host, routes, sendJobEnd, listRequests } = openService();
  routes.set(SET, sampleSet({ id: 'old' }, layers.slice(0, 2)));
  const { rerender } = await openDialog();
  await expect.poll(listLayers).toHaveLength(2);
  await button('Re-segment Image').click();
  await expect.poll(() => countSubscriptions(host)).toBe(1);
  await rerender(<p>Closed</p>);
  await rerender(dialog());
  await shown('Segmenting image...');
  routes.set(SET, ({ url }) => (url.endsWith('setId=set') ? sampleSet() : sampleResponse({}, 404)));
  sendJobEnd('mine', { status: 'completed' });
  await expect.poll(listLayers).toHaveLength(3);
  expect(listRequests().filter((request) => request === QUEUE)).toHaveLength(1);
});

test("layers that are still loading can't be paid for again", async () => {
  const { routes } = openService();
  let respond = () => {};
  const responseDue = new Promise<void>((resolve) => (respond = resolve));
  routes.set(SET, () => responseDue.then(() => sampleSet()));
  await openDialog();
  await shown('Loading previous segmentation...');
  await expect.element(button('Segment Image')).toBeDisabled();
  respond();
  await expect.poll(listLayers).toHaveLength(3);
});

test('layers whose response was lost are requested once more before they can be paid for again', async () => {
  const { host, routes, sendJobEnd } = openService();
  const responses = [sampleResponse('Bad gateway', 502), sampleSet()];
  routes.set(SET, () => responses.shift() ?? sampleResponse({}, 404));
  await openDialog();
  await expect.element(button('Segment Image')).toBeDisabled();
  await expect.poll(listLayers).toHaveLength(3);
  await button('Re-segment Image').click();
  await expect.poll(() => countSubscriptions(host)).toBe(1);
  responses.push(sampleResponse('Bad gateway', 502), sampleSet({}, layers.slice(1)));
  sendJobEnd('mine', { status: 'completed' });
  await expect.poll(listLayers).toHaveLength(2);
});

test('after a longer connection loss, the next click shows the finished layers instead of ordering new ones', async () => {
  const { host, routes, sendJobEnd, listRequests } = openService();
  const countOrders = () => listRequests().filter((request) => request === QUEUE).length;
  await openDialog();
  await button('Segment Image').click();
  await expect.poll(() => countSubscriptions(host)).toBe(1);
  routes.set(SET, () => Promise.reject(new Error('fetch failed')));
  sendJobEnd('mine', { status: 'completed' });
  await shown(NO_CONNECTION);
  await button('Segment Image').click();
  await shown(NO_CONNECTION);
  routes.set(SET, sampleSet());
  await button('Segment Image').click();
  await expect.poll(listLayers).toHaveLength(3);
  expect(countOrders()).toBe(1);
  await button('Re-segment Image').click();
  await expect.poll(countOrders).toBe(2);
});

test.each([
  ['earlier layers appear instead of an order', 500, 'Segment Image', sampleSet(), []],
  ['earlier layers appear before the user buys credits for new ones', 0, 'Top up credits', sampleSet(), []],
  ['an image without earlier layers is segmented', 500, 'Segment Image', sampleResponse({}, 404), [QUEUE]],
])('in a dialog that was opened without a connection, %s', async (_, credits, name, response, orders) => {
  const { routes, listRequests } = openService();
  routes.set('GET /api/credits/balance', sampleResponse({ credits }));
  routes.set(SET, () => Promise.reject(new Error('fetch failed')));
  await openDialog();
  await shown('Loading previous segmentation...');
  await expect.poll(() => page.getByText('Loading previous segmentation...').query()).toBeNull();
  await button(name).click();
  await shown(NO_CONNECTION);
  routes.set(SET, response);
  await button(name).click();
  if (orders.length > 0) await shown('Segmenting image...');
  else await expect.poll(listLayers).toHaveLength(3);
  expect(page.getByText(NO_CONNECTION).query()).toBeNull();
  expect(listRequests().filter((request) => request === QUEUE)).toEqual(orders);
  expect(spies.onOpenCreditsDialog).not.toHaveBeenCalled();
});

test.each([
  ['after the upload of their image', sampleResponse({}, 404)],
  ['even if new ones have failed since its upload', sampleSet({ status: 'failed' }, [])],
])('layers that were ordered while the cloud sync was off appear %s', async (_, response) => {
  const { host, routes } = openService();
  host.respond('sync.getMaterialByRemoteId', sampleMaterial({ id: 'mat_1', remoteId: 'up_1' }));
  routes.set(SET, ({ url }) => (url.endsWith('=mat_1') ? sampleSet() : response));
  await openDialog();
  await expect.poll(listLayers).toHaveLength(3);
});

test('once the layers of an order without a response have been seen, the next order creates new ones', async () => {
  const { routes } = openService();
  routes.set(QUEUE, sampleResponse({}, 502));
  const { rerender } = await openDialog();
  await button('Segment Image').click();
  await shown('Failed to submit segmentation job');
  await rerender(<p>Closed</p>);
  routes.set(SET, sampleSet());
  const [seen, unseen] = ['set', 'other'].map((setId) => ({ setId, jobId: setId, predictionId: setId }));
  const responses = [sampleResponse({ ...seen, completed: true }), sampleResponse(unseen)];
  routes.set(QUEUE, () => responses.shift() ?? sampleResponse({}, 500));
  await rerender(dialog());
  await button('Re-segment Image').click();
  await shown('Segmenting image...');
  expect(responses).toEqual([]);
});

test.each([
  ['the failure of an earlier set is not reported', {}, []],
  ['the failure of the set that the dialog opens with is reported', { existingSetId: 'set' }, ['Out of paint']],
])('%s', async (_, props, messages) => {
  const { routes, listRequests } = openService();
  routes.set(SET, sampleSet({ status: 'failed', lastError: 'Out of paint' }, []));
  await openDialog(props);
  await expect.poll(listRequests).toContain(SET);
  if (messages[0]) await shown(messages[0]);
  else await expect.element(button('Segment Image')).toBeEnabled();
  expect(
    page
      .getByRole('alert')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(messages);
});

test('the user is told when an earlier set of layers was lost', async () => {
  openService();
  await openDialog({ existingSetId: 'gone' });
  await shown('Previous segmentation data was lost');
});

test.each([
  ['failed', 'Out of paint', 'Out of paint'],
  ['censored', undefined, 'Segmentation failed'],
])('a job that ends as %s is reported', async (status, lastError, message) => {
  const { host, sendJobEnd } = openService();
  await openDialog();
  await button('Segment Image').click();
  await expect.poll(() => countSubscriptions(host)).toBe(1);
  sendJobEnd('mine', { status, lastError });
  await shown(message);
  await expect.element(button('Segment Image')).toBeEnabled();
});

test.each([
  [QUEUE, 402, { error: 'Insufficient credits' }, null],
  [QUEUE, 400, { message: 'Too plain' }, 'Too plain'],
  [QUEUE, 500, {}, 'Failed to submit segmentation job'],
  ['GET /api/credits/balance', 500, {}, 'Could not load your credit balance. Please try again.'],
])('tells the user why no job starts when %s responds with %i', async (route, status, body, message) => {
  openService().routes.set(route, sampleResponse(body, status));
  await openDialog();
  await button('Segment Image').click();
  if (message) await shown(message);
  else {
    await vi.waitFor(() => expect(spies.onOpenCreditsDialog).toHaveBeenCalledOnce());
    expect(page.getByRole('alert').query()).toBeNull();
  }
});

test.each([
  [174, 'Top up credits'],
  [175, 'Segment Image'],
])('with a balance of %i units, the button says “%s”', async (credits, name) => {
  openService().routes.set('GET /api/credits/balance', sampleResponse({ credits }));
  await openDialog();
  await expect.poll(() => useCreditsStore.getState().balance).toBe(credits);
  await button(name).click();
  if (credits < 175) expect(spies.onOpenCreditsDialog).toHaveBeenCalledOnce();
  else await shown('Segmenting image...');
});
