import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useMaterialsStore } from '@/stores/materials';
import { MaterialsLibrary, type MaterialsLibraryProps } from './MaterialsLibrary';

const COUNT = 2500;
const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

/** The first image is the newest. Every tenth image is AI-generated. */
const materials = Array.from({ length: COUNT }, (_, index) =>
  sampleMaterial({
    id: `mat_${index}`,
    kind: index % 10 === 9 ? 'ai' : 'uploaded',
    displayName: `Picture ${index}`,
    originalName: `picture-${index}.png`,
    assetUrl: `${PIXEL}#${index}`,
    hash: `hash ${index}`,
    createdAt: 1_700_000_000_000 - index * 60_000,
    remoteUrl: index === 2000 ? '/api/static/image/2000.png' : null,
  }),
);

beforeEach(() => {
  useMaterialsStore.setState(useMaterialsStore.getInitialState());
});

async function open(given: Partial<MaterialsLibraryProps> = {}, stored: readonly DesktopMaterial[] = materials) {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus(),
    'materials.list': ({ sortOrder, offset = 0, limit } = {}) =>
      (sortOrder === 'asc' ? stored.toReversed() : stored).slice(offset, offset + (limit ?? COUNT)),
    'materials.touch': null,
    'materials.deleteAll': (ids) => {
      const deleted = stored.filter(({ id }) => ids.includes(id));
      stored = stored.filter((material) => !deleted.includes(material));
      return deleted.map(({ id, remoteId }) => ({ id, localId: id, remoteId }));
    },
    'sync.setState': (state) => state,
  });
  const props = { onOpenChange: vi.fn(), onSelectImage: vi.fn() };
  const show = (changed: Partial<MaterialsLibraryProps> = {}) => (
    <MaterialsLibrary open userId={null} ImageToolMenuItems={() => null} {...props} {...given} {...changed} />
  );
  const { rerender } = await render(show(), { wrapper: TestLanguage });
  await expect.element(page.getByRole('tab', { name: 'All 2,500' })).toBeVisible();
  return { ...props, host, rerender: (changed: Partial<MaterialsLibraryProps>) => rerender(show(changed)) };
}

const tile = (index: number) => page.getByRole('button', { name: `Picture ${index}`, exact: true });
const countTiles = () => document.querySelectorAll('[data-index]').length;
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('moves through thousands of images by keyboard, and only renders those in view', async () => {
  const { onSelectImage, onOpenChange } = await open();
  await expect.element(page.getByRole('searchbox')).toHaveFocus();
  expect(countTiles()).toBeLessThan(80);
  tile(0).element().focus();
  await userEvent.keyboard('{ArrowRight}{ArrowDown}');
  await expect.element(tile(7)).toHaveFocus();
  await userEvent.keyboard('{End}');
  await expect.element(tile(COUNT - 1)).toHaveFocus();
  expect(countTiles()).toBeLessThan(80);
  await userEvent.keyboard('{Enter}');
  expect(onSelectImage).toHaveBeenCalledWith(`${PIXEL}#2499`, 'mat_2499', 'ai', 'Picture 2499');
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test('finds any image as soon as its name is typed', async () => {
  await open();
  await userEvent.fill(page.getByRole('searchbox'), 'e 2345');
  await userEvent.fill(page.getByRole('searchbox'), '2345');
  await expect.element(tile(2345)).toBeVisible();
  expect(countTiles()).toBe(1);
  await page.getByRole('tab', { name: /^AI/ }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('No results found');
  expect(page.getByText('No Materials').query()).toBeNull();
  await userEvent.fill(page.getByRole('searchbox'), '');
  await expect.element(tile(9)).toBeVisible();
});

test('selects all search results, and nothing else', async () => {
  await open();
  await userEvent.fill(page.getByRole('searchbox'), '234');
  await expect.element(tile(2345)).toBeVisible();
  await button('Select multiple').click();
  await button('Select All').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('13 selected');
});

test("returns references in the order of their numbers, including one that it doesn't list", async () => {
  const onSelectMultiple = vi.fn();
  const { onOpenChange } = await open({
    multiSelectEnabled: true,
    onSelectMultiple,
    initialSelectedUrls: ['/api/static/image/2000.png', '/elsewhere.png', `${PIXEL}#3`],
  });
  await expect.element(page.getByRole('status')).toHaveTextContent('2 selected');
  await expect.element(tile(0)).toHaveFocus();
  await userEvent.keyboard(' ');
  await tile(3).click();
  await expect.element(tile(0)).toHaveTextContent('2');
  await userEvent.tab();
  expect(document.activeElement?.closest('[data-index]')).toBeNull();
  expect(button('Delete').query()).toBeNull();
  await page.getByRole('tab', { name: /^AI/ }).click();
  await button('Select').click();
  expect(onSelectMultiple).toHaveBeenCalledWith([`${PIXEL}#2000`, `${PIXEL}#0`, '/elsewhere.png']);
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test('deletes the selected images, and keeps the scroll position', async () => {
  const { host } = await open();
  const list = document.querySelector('.scroll-knob');
  list?.scrollTo(0, 5000);
  await expect.element(page.getByRole('button', { name: /^Picture 18\d$/ }).first()).toBeInTheDocument();
  // While the dialog animates in, images would be measured slightly too high.
  await Promise.all(
    page
      .getByRole('dialog')
      .element()
      .getAnimations()
      .map(({ finished }) => finished),
  );
  const before = document.querySelector(`[data-index="186"]`)?.getBoundingClientRect().top;
  await button('Select multiple').click();
  useMaterialsStore.getState().selectItems(['mat_0', 'mat_1', 'mat_2', 'mat_3', 'mat_4', 'mat_5']);
  await button('Delete').click();
  await button('Delete All').click();
  await expect.element(page.getByRole('tab', { name: 'All 2,494' })).toBeVisible();
  expect(host.calls('materials.deleteAll').map(([ids]) => ids.length)).toEqual([6]);
  expect(useMaterialsStore.getState().multiSelectMode).toBe(false);
  const after = tile(186).element().getBoundingClientRect().top;
  expect(after).toBeCloseTo(before ?? 0, 0);
});

test('deletes all copies of an image that it shows as one', async () => {
  const copies = ['mat_copy', 'mat_later'].map((id) => sampleMaterial({ ...materials[0], id }));
  const { host } = await open({}, [...copies, ...materials]);
  useMaterialsStore.getState().openDeleteDialog(useMaterialsStore.getState().allMaterials[0]?.id ?? '', 'uploaded');
  await button('Delete').click();
  await expect.element(page.getByRole('tab', { name: 'All 2,499' })).toBeVisible();
  expect(host.calls('materials.deleteAll').map(([ids]) => ids.toSorted())).toEqual([
    ['mat_0', 'mat_copy', 'mat_later'],
  ]);
});

test('is unchanged when reopened at once, and reloads when reopened later', async () => {
  const { host, rerender } = await open();
  const reads = () => host.calls('materials.list').filter(([selection]) => selection?.offset === 0).length;
  await rerender({ open: false });
  await rerender({ open: true });
  await expect.element(tile(0)).toBeVisible();
  expect(reads()).toBe(1);
  await rerender({ open: false });
  await vi.waitFor(() => expect(useMaterialsStore.getState().allMaterials).toEqual([]));
  await rerender({ open: true });
  await expect.element(tile(0)).toBeVisible();
  expect(reads()).toBe(2);
});
