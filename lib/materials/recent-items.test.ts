import { expect, test } from 'vitest';
import { keepNewerUses, mergeRecentMaterials, type RecentMaterialItem } from './recent-items';

const item = (id: string, given: Partial<RecentMaterialItem> = {}): RecentMaterialItem => ({
  id,
  imageUrl: `/api/static/image/${id}`,
  type: 'uploaded',
  createdAt: 1_800_000_000_000,
  ...given,
});

test('shows a cloud image and its copy on this device once, with the later use', () => {
  const copy = item('mat_1', { desktopRemoteId: 'up_1', lastUsedAt: 1_800_000_001 });
  const cloud = item('up_1', { lastUsedAt: '2027-02-01T00:00:00Z', displayName: 'Moon' });
  for (const items of [
    [copy, cloud],
    [cloud, copy],
  ]) {
    expect(mergeRecentMaterials(items)).toEqual([
      expect.objectContaining({ id: 'mat_1', lastUsedAt: cloud.lastUsedAt, displayName: 'Moon' }),
    ]);
  }
});

test.each([
  [
    'those with different cloud ids stay separate, even with the same URL',
    item('mat_1', { desktopRemoteId: 'a' }),
    item('b', { imageUrl: item('mat_1').imageUrl }),
    2,
  ],
  ['those with the same URL become one', item('mat_1'), item('b', { imageUrl: item('mat_1').imageUrl }), 1],
  [
    'those of different kinds stay separate, even with the same URL',
    item('mat_1'),
    item('b', { imageUrl: item('mat_1').imageUrl, type: 'ai' }),
    2,
  ],
  ['one without a URL is dropped', item('a'), item('b', { imageUrl: ' ' }), 1],
])('merges recent images: %s', (_, a, b, count) => {
  expect(mergeRecentMaterials([a, b])).toHaveLength(count);
});

test('keeps the ten images that were last used or added', () => {
  const items = Array.from({ length: 12 }, (_, index) => item(`a${index}`, { createdAt: 1_800_000_000 + index }));
  const ids = mergeRecentMaterials([...items, item('used', { lastUsedAt: 1_900_000_000 })]).map(({ id }) => id);
  expect(ids).toEqual(['used', 'a11', 'a10', 'a9', 'a8', 'a7', 'a6', 'a5', 'a4', 'a3']);
});

test('keeps later times of use when the list is outdated', () => {
  const shown = [item('a', { lastUsedAt: 1_900_000_000 }), item('b')];
  expect(keepNewerUses([item('a', { lastUsedAt: 1_800_000_001 }), item('b')], shown)).toEqual(shown);
});
