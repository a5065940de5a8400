import { expect, test } from 'vitest';
import type { AiGeneratorResult } from '@/stores/generator';
import { mergeResultCards, selectNewCards } from './result-cards';

const image = (id: string, fields: Partial<AiGeneratorResult> = {}): AiGeneratorResult => ({ id, url: id, ...fields });
const list = (ids: string) => ids.split(' ').map((id) => image(id));

test.each([
  ['adds new cards, and removes those that are gone', 'a b c d', 'n a c', 'n a c d'],
  ['keeps the older cards after its first page', 'a b c d e', 'a b', 'a b c d e'],
  ['keeps local-only cards in their places', 'a mat_1 b c', 'n a b', 'n a mat_1 b c'],
  ['is placed before a list that is much older', 'a b', 'x y', 'x y a b'],
])('a reloaded list %s', (_, before, page, after) => {
  const existing = list(before);
  expect(mergeResultCards(existing, list(page), new Set(existing)).map(({ id }) => id)).toEqual(after.split(' '));
});

test('cards added while the page was loading keep their place', () => {
  const existing = list('new a b');
  const known = new Set(existing.slice(1));
  expect(mergeResultCards(existing, list('a b'), known).map(({ id }) => id)).toEqual(['new', 'a', 'b']);
  expect(mergeResultCards(existing, list('x'), known).map(({ id }) => id)).toEqual(['new', 'x', 'a', 'b']);
});

test('the images of one job keep their order', () => {
  const page = [image('n'), ...list('c new a b').map((card) => ({ ...card, jobId: 'job' })), image('d')];
  expect(
    mergeResultCards(list('a b c d'), page, new Set())
      .map(({ id }) => id)
      .join(' '),
  ).toBe('n a b c new d');
});

test('an image on this device and its cloud copy share one card, which keeps its image and details', () => {
  const generationMeta = { userDescription: 'A fox', usage: null, subUsage: null, styles: [] };
  const local = image('mat_1', { url: 'glimbra-local://material/mat_1', desktopMaterialId: 'mat_1', generationMeta });
  const cloud = image('ai_1', {
    remoteId: 'ai_1',
    desktopMaterialId: 'mat_1',
    editSetId: 'set',
    generationMeta: undefined,
  });
  const card = { ...local, remoteId: 'ai_1', editSetId: 'set' };
  expect(mergeResultCards([local], [cloud], new Set([local]))).toEqual([card]);
  expect(selectNewCards([card], [cloud, local])).toEqual([]);
  // Two cloud images with equal bytes share one local copy, but not one card.
  const twin = { ...cloud, id: 'ai_2', remoteId: 'ai_2' };
  expect(selectNewCards([card], [twin])).toEqual([twin]);
});
