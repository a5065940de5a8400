import { describe, expect, it } from 'vitest';
import { offlineIcons } from '@/components/ui/offline-icons';
import { ICON_STYLES } from '@/config/ai/icon-styles';
import { USAGE_CATEGORIES } from '@/config/ai/usages';
import { getIconStyle, normalizeIconStyleId, VISIBLE_ICON_STYLES, validStyleIds } from './icon-styles';
import { normalizeSubUsageId, normalizeUsageId } from './usages';

describe('vocabulary', () => {
  it('is complete', () => {
    expect(USAGE_CATEGORIES.map(({ subCategories }) => subCategories.length)).toEqual([21, 31, 24, 14]);
    expect(new Set(USAGE_CATEGORIES.flatMap(({ subCategories }) => subCategories.map(({ id }) => id))).size).toBe(90);
    expect([validStyleIds.size, VISIBLE_ICON_STYLES.length]).toEqual([42, 38]);
  });

  it('has unique prompt fragments without punctuation that would end a sentence', () => {
    const fragments = [
      ...ICON_STYLES.map(({ promptTemplate }) => promptTemplate),
      ...USAGE_CATEGORIES.flatMap((usage) => [usage, ...usage.subCategories]).map(({ promptSuffix }) => promptSuffix),
    ];
    expect(fragments.filter((fragment) => !/^[\w-][\w ,-]*\w$/.test(fragment))).toEqual([]);
    expect(new Set(fragments).size).toBe(fragments.length);
  });

  it('has an offline icon for each style', () => {
    const drawn: readonly string[] = offlineIcons.ph.map((name) => `ph:${name}`);
    expect(ICON_STYLES.filter(({ icon }) => !drawn.includes(icon))).toEqual([]);
  });
});

it.each([
  ['glass', 'liquid-glass', 'liquid-glass'],
  ['soft-ui', 'soft-skeuomorphic', 'soft-skeuomorphic'],
  ['business', 'business', 'business'],
  ['Glass', 'Glass', undefined],
  ['constructor', 'constructor', undefined],
  ['', '', undefined],
])('reads the style "%s" as "%s"', (id, present, found) => {
  expect(normalizeIconStyleId(id)).toBe(present);
  expect(getIconStyle(id)?.id).toBe(found);
});

it.each([
  [' iOS App ', 'app'],
  ['organization / COMPANY', 'organization'],
  ['Logo', 'organization'],
  ['favicon', 'website'],
  ['ios  app', null],
  ['apps', null],
  ['constructor', null],
  ['', null],
  [3, null],
])('reads the usage "%s" as %s', (value, id) => expect(normalizeUsageId(value)).toBe(id));

it.each([
  ['ai assistant', 'app', 'app-ai'],
  [' APP-AI', 'app', 'app-ai'],
  ['app-ai', 'game', null],
  ['app-ai', '', null],
  ['app-ai', 'constructor', null],
])('reads the sub-usage "%s" of "%s" as %s', (value, usage, id) => expect(normalizeSubUsageId(value, usage)).toBe(id));
