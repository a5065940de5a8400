import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getUploadedImages } from '@/client/page-db/materials-db';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { type FakeResponses, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { paintImage, readPixels } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useToast } from '@/stores/toast';
import { BasicEditDialog } from './BasicEditDialog';

/** Red at the left, blue at the right. */
const flag = paintImage(400, 200, (context) => {
  context.fillStyle = 'red';
  context.fillRect(0, 0, 200, 200);
  context.fillStyle = 'blue';
  context.fillRect(200, 0, 200, 200);
});
const [red, blue, clear] = [
  [255, 0, 0, 255],
  [0, 0, 255, 255],
  [0, 0, 0, 0],
];

/** Real toasts would handle the Escape key. */
const Toasts = () =>
  useToast().toasts.map(({ id, title, description }) => (
    <div key={id}>
      <p>{title}</p>
      <p>{description}</p>
    </div>
  ));

const onOpenChange = vi.fn();
const onSaveComplete = vi.fn();
const log = vi.fn();
const never = () => new Promise<never>(() => {});

beforeEach(() => {
  for (const spy of [onOpenChange, onSaveComplete, log]) spy.mockReset();
  vi.spyOn(console, 'error').mockImplementation(log);
});
afterEach(() => {
  vi.restoreAllMocks();
  useSessionStore.getState().reset();
});

async function open(responses: FakeResponses = {}, sourceImageUrl = flag) {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'materials.list': [],
    'materials.importBytes': sampleMaterial({
      id: 'mat_2',
      namespace: 'user:ada',
      assetUrl: 'glimbra-local://material/mat_2',
    }),
    ...responses,
  });
  await render(
    <>
      <BasicEditDialog open {...{ onOpenChange, onSaveComplete, sourceImageUrl }} canSyncToCloud />
      <Toasts />
    </>,
    { wrapper: TestLanguage },
  );
  await expect.element(page.getByText('Loading...')).not.toBeInTheDocument();
  const readSaved = async () => {
    const [[saved] = []] = host.calls('materials.importBytes');
    return readPixels(new Blob([new Uint8Array(saved?.data ?? [])]));
  };
  return { host, readSaved };
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('spinbutton', { name });
const getCanvases = () => document.querySelectorAll('canvas');
/** Event coordinates for a pixel of the image, which is shown at its original size. */
const eventAt = (x: number, y: number) => {
  const { left = 0, top = 0 } = getCanvases()[0]?.getBoundingClientRect() ?? {};
  return { bubbles: true, clientX: left + x, clientY: top + y };
};
const shownAt = (x: number, y: number) => [
  ...(getCanvases()[0]?.getContext('2d')?.getImageData(x, y, 1, 1).data ?? []),
];

test('a cropped, erased and adjusted image is saved as a new material, without waiting for the cloud', async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  const { host, readSaved } = await open({ 'api.request': never, 'materials.list': never });
  await expect.element(button('Save as New Material')).toBeDisabled();

  await button('Crop').click();
  await expect.element(field('Brightness')).toBeDisabled();
  await button('Apply Crop').click();
  await expect.element(page.getByText('Crop applied')).toBeVisible();

  // The crop is 160 px wide and high, and its left half is red.
  await button('Magic Eraser').click();
  getCanvases()[1]?.dispatchEvent(new MouseEvent('click', eventAt(20, 20)));
  await expect.poll(() => shownAt(20, 20)).toEqual(clear);
  await button('Done').click();

  await field('Brightness').fill('50');
  await userEvent.keyboard('{Enter}');
  await button('Save as New Material').click();
  await vi.waitFor(() => expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false));
  expect(onSaveComplete).toHaveBeenCalledExactlyOnceWith('glimbra-local://material/mat_2', 'mat_2');
  const saved = await readSaved();
  expect([saved.width, saved.height, saved.at(20, 20), saved.at(120, 20)]).toEqual([160, 160, clear, [0, 0, 128, 255]]);
  expect(host.calls('materials.importBytes')).toMatchObject([
    [{ fileName: expect.stringMatching(/^edited-\d+\.png$/), mimeType: 'image/png' }],
  ]);
});

test('without a host, the new image is stored in the browser', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  useSessionStore.getState().setInitialized(); // the user is known to be a guest
  await clearPageDatabases();
  await render(<BasicEditDialog open {...{ onOpenChange, onSaveComplete }} sourceImageUrl={flag} />, {
    wrapper: TestLanguage,
  });
  await field('Saturation').fill('0');
  await button('Save as New Material').click();
  await vi.waitFor(() => expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false));
  const [saved, ...others] = await getUploadedImages();
  expect(onSaveComplete).toHaveBeenCalledExactlyOnceWith(saved?.imageUrl, saved?.id);
  expect([saved?.filename, others]).toEqual([expect.stringMatching(/^edited-\d+\.png$/), []]);
});

test('saving in crop mode ignores a crop that was not applied', async () => {
  const { readSaved } = await open();
  await field('Saturation').fill('99');
  await button('Crop').click();
  await button('Close').click();
  await button('Save').click();
  await vi.waitFor(() => expect(onSaveComplete).toHaveBeenCalled());
  const saved = await readSaved();
  expect([saved.width, saved.at(1, 1)[0], saved.at(120, 20)[0]]).toEqual([400, 253, 253]);
});

test('the image is painted again after the graphics driver was reset', async () => {
  await open();
  const [canvas] = getCanvases();
  canvas?.getContext('2d')?.reset();
  expect(shownAt(20, 20)).toEqual(clear);
  canvas?.dispatchEvent(new Event('contextrestored'));
  expect([shownAt(20, 20), shownAt(220, 20)]).toEqual([red, blue]);
});

test('the crop box can be moved and resized with the keyboard', async () => {
  await open();
  await button('Crop').click();
  page.getByRole('application').element().focus();
  // Moves the box from the middle to the right edge, and makes it a little smaller.
  await userEvent.keyboard(`${'{ArrowRight}'.repeat(20)}{Shift>}{ArrowLeft}{/Shift}`);
  await button('Apply Crop').click();
  await expect.poll(() => getCanvases()[0]?.width).toBe(152);
  expect([shownAt(0, 0), shownAt(151, 151)]).toEqual([blue, blue]);
});

test('selections follow the pointer beyond the image, and tiny ones are ignored', async () => {
  await open();
  await button('Magic Eraser').click();
  await page.getByRole('radio', { name: 'Rect' }).click();
  const draw = (...[first, ...path]: readonly (readonly [number, number])[]) => {
    if (first) getCanvases()[1]?.dispatchEvent(new PointerEvent('pointerdown', eventAt(...first)));
    for (const point of path) window.dispatchEvent(new PointerEvent('pointermove', eventAt(...point)));
    window.dispatchEvent(new PointerEvent('pointerup'));
  };
  draw([300, 50], [340, 51]);
  draw([300, 50], [9999, 9999]);
  await expect.poll(() => shownAt(399, 199)).toEqual(clear);
  expect([shownAt(299, 199)[3], shownAt(290, 199), shownAt(399, 40)]).toEqual([128, blue, blue]);

  await page.getByRole('radio', { name: 'Lasso' }).click();
  draw([20, 20], [100, 20]);
  draw([20, 20], [100, 20], [20, 100]);
  await expect.poll(() => shownAt(30, 30)).toEqual(clear);
  expect(shownAt(95, 95)).toEqual(red);
  // The first undo cancels the erasing in progress, the second one reverts the step before.
  draw([120, 20], [180, 20], [120, 80]);
  for (const _ of [1, 2]) window.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true }));
  await expect.poll(() => shownAt(30, 30)).toEqual(red);
  await button('Undo (Ctrl+Z)').click();
  await expect.element(button('Undo (Ctrl+Z)')).toBeDisabled();
  expect([shownAt(130, 30), shownAt(399, 199)]).toEqual([red, blue]);
});

test('an edit continues after its user has signed in again, but not for another user', async () => {
  const { setSession } = useSessionStore.getState();
  const dialog = <BasicEditDialog open {...{ onOpenChange, onSaveComplete }} sourceImageUrl={flag} />;
  const openAs = async (userId: string, expected: string) => {
    setSession(sampleSession(userId));
    const screen = await render(dialog, { wrapper: TestLanguage });
    await expect.element(field('Brightness')).toBeEnabled();
    await expect.element(field('Brightness')).toHaveValue(expected);
    return async () => {
      setSession(null);
      await screen.unmount();
    };
  };
  installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }) });
  const leave = await openAs('ada', '100');
  await button('Crop').click();
  await button('Apply Crop').click();
  await field('Brightness').fill('50');
  await userEvent.keyboard('{Enter}');
  await leave();

  const leaveAgain = await openAs('ada', '50');
  await button('Undo (Ctrl+Z)').click();
  await expect.element(field('Brightness')).toHaveValue('100');
  expect([getCanvases()[0]?.width, shownAt(1, 1)]).toEqual([160, red]);
  await leaveAgain();
  await (await openAs('bob', '100'))();
  await openAs('ada', '100');
  expect(getCanvases()[0]?.width).toBe(400);
});

test('closing asks for confirmation only while there are unsaved changes', async () => {
  await open();
  await field('Contrast').fill('0');
  expect(shownAt(5, 5)).toEqual([128, 128, 128, 255]);
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.element(page.getByText('Unsaved Changes', { exact: true })).toBeVisible();
  await button('Cancel').click();
  expect(onOpenChange).not.toHaveBeenCalled();

  // Undo and redo by key also work in a text field, where they first revert what was typed.
  await field('Contrast').fill('50');
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(field('Contrast')).toHaveValue('0');
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(field('Contrast')).toHaveValue('100');
  await expect.element(button('Save as New Material')).toBeDisabled();
  await userEvent.keyboard('{Control>}{Shift>}Z{/Shift}{/Control}');
  await expect.element(field('Contrast')).toHaveValue('0');
  await button('Reset All Changes').click();
  await button('Close').click();
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false);
});

test('nothing is saved while a background is being removed, because the image would still contain it', async () => {
  const { host } = await open({ 'models.ensure': never });
  await field('Contrast').fill('0');
  await button('Remove Background').click();
  await expect.element(button('Save as New Material')).toBeDisabled();
  await button('Close').click();
  await button('Save').click();
  await expect.element(page.getByText('Unsaved Changes', { exact: true })).not.toBeInTheDocument();
  await expect.element(page.getByText('Loading model... 0%')).toBeVisible();
  expect([onOpenChange.mock.calls, host.calls('materials.importBytes')]).toEqual([[], []]);
});

test('Escape does not interrupt a background removal, and closing the dialog ends it without an error', async () => {
  await open({ 'models.ensure': never });
  await button('Remove Background').click();
  await expect.element(page.getByText('Loading model... 0%')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(onOpenChange).not.toHaveBeenCalled();
  await button('Close').click();
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false);
  expect(log).not.toHaveBeenCalled();
});

test.each([
  ['an image that cannot be loaded', {}, 'Failed to load image', async () => {}],
  [
    'a background removal without a connection',
    {
      'models.ensure': () => {
        throw new Error('fetch failed');
      },
    },
    'No connection to Glimbra',
    () => button('Remove Background').click(),
  ],
  [
    'a full disk',
    {
      'materials.importBytes': () => {
        throw new Error('Disk full');
      },
    },
    'Failed to save image',
    async () => {
      await field('Contrast').fill('90');
      await button('Save as New Material').click();
    },
  ],
] as const)('%s is reported, and the dialog stays open', async (_, responses, message, act) => {
  await open(responses, message === 'Failed to load image' ? 'data:image/png,broken' : flag);
  await act();
  await expect.element(page.getByText(message)).toBeVisible();
  expect(onOpenChange).not.toHaveBeenCalled();
});
