import { describe, expect, it } from 'vitest';
import type { GenerationMeta } from '@/desktop/shared/materials';
import { parseIconSetSpec } from '../icon-set/icon-set-spec';
import {
  generationMetadataFromPrompt,
  mergeGenerationMetadata,
  normalizeGenerationMetadata,
} from './generation-metadata';

const empty: GenerationMeta = { userDescription: '', usage: null, subUsage: null, styles: [] };
const iconSet = parseIconSetSpec({ version: 1, name: 'Tools', icons: ['Home', 'Gear'], appearance: 'color' });

describe('normalizeGenerationMetadata', () => {
  it.each([['a fox'], [3], [null], [{}], [[]], [{ iconSet: { version: 2 } }], [{ subUsage: 'app-ai' }]])(
    'finds nothing in %j',
    (value) => expect(normalizeGenerationMetadata(value)).toBeUndefined(),
  );

  it.each([
    [{ userDescription: '  ' }, { userDescription: '  ' }],
    [
      { usage: 'iOS app', subUsage: 'AI Assistant' },
      { usage: 'app', subUsage: 'app-ai' },
    ],
    [{ usage: 'game', subUsage: 'app-ai' }, { usage: 'game' }],
    [
      { styles: ['glass', 'flat', 3, 'Flat', 'business', 'liquid-glass'] },
      { styles: ['liquid-glass', 'flat', 'business', 'liquid-glass'] },
    ],
    [{ userDescription: 'x', styles: 'flat', iconSet: { version: 2 } }, { userDescription: 'x' }],
  ])('reads %j as %j', (value, fields) => {
    expect(normalizeGenerationMetadata(value)).toStrictEqual({ ...empty, ...fields });
  });
});

describe('mergeGenerationMetadata', () => {
  it('returns the only given record unchanged', () => {
    const stored = { ...empty, styles: ['of-another-version'] };
    expect(mergeGenerationMetadata(undefined, stored)).toBe(stored);
    expect(mergeGenerationMetadata(stored, null)).toBe(stored);
    expect(mergeGenerationMetadata(null, undefined)).toBeUndefined();
  });

  it('fills gaps, but never with a sub-usage of another usage', () => {
    const fallback = { ...empty, userDescription: 'a fox', usage: 'game', subUsage: 'game-rpg', styles: ['flat'] };
    expect(mergeGenerationMetadata({ ...empty, usage: 'app' }, fallback)).toStrictEqual({
      userDescription: 'a fox',
      usage: 'app',
      subUsage: null,
      styles: ['flat'],
    });
  });

  it("applies the fallback's edits to the icon set, and drops a set that they don't fit", () => {
    const merge = (cell: string) =>
      mergeGenerationMetadata(
        { ...empty, userDescription: 'x', ...(iconSet && { iconSet }) },
        { ...empty, ...(iconSet && { iconSet: { ...iconSet, icons: ['Other'], edits: { [cell]: { name: 'Cog' } } } }) },
      );
    expect(merge('1')?.iconSet).toEqual({ ...iconSet, edits: { 1: { name: 'Cog' } } });
    expect(merge('5')).toStrictEqual({ ...empty, userDescription: 'x' });
  });
});

it('keeps a prompt as the description', () => {
  expect(generationMetadataFromPrompt('a fox')).toStrictEqual({ ...empty, userDescription: 'a fox' });
  expect(generationMetadataFromPrompt('')).toBeUndefined();
  expect(generationMetadataFromPrompt(null)).toBeUndefined();
});
