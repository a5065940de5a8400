import { describe, expect, it } from 'vitest';
import { en } from './en';
import { ja } from './ja';
import { ko } from './ko';
import type { UiDictionary } from './ui-dictionary';
import { zh } from './zh';

type Texts = string | readonly Texts[] | { readonly [key: string]: Texts };

/** How many leaves each section has, in the order of the sections. A list counts as one leaf. */
const SECTION_SIZES = {
  common: 25,
  iconGenerator: 263,
  userSettings: 181,
  auth: 70,
  userMenu: 7,
  credits: 80,
  ai: 160,
  materials: 60,
  history: 34,
  onboarding: 45,
  mobile: 9,
  siteNotices: 11,
  errors: 8,
  siteMode: 3,
  aiEdit: 41,
  basicEdit: 48,
  vectorize: 54,
  upscale: 37,
  invitation: 41,
  verifyResult: 14,
  landing: 76,
  outdatedBrowser: 1,
  sync: 11,
  storage: 8,
  segment: 35,
  mcp: 48,
  tutorial: 20,
  agent: 75,
};

function countLeaves(node: Texts): number {
  if (typeof node === 'string' || Array.isArray(node)) return 1;
  return Object.values(node).reduce((sum, child) => sum + countLeaves(child), 0);
}

/** Every text under its path; items of a list under their index. */
function textsByPath(node: Texts, path: string[] = []): [string, string][] {
  if (typeof node === 'string') return [[path.join('.'), node]];
  return Object.entries(node).flatMap(([key, child]) => textsByPath(child, [...path, key]));
}

function placeholdersByPath(dictionary: UiDictionary) {
  return Object.fromEntries(
    textsByPath(dictionary).map(([path, text]) => [path, (text.match(/\{\w+\}/g) ?? []).sort()]),
  );
}

describe.each(Object.entries({ en, zh, ko, ja }))('the %s dictionary', (_language, dictionary: UiDictionary) => {
  it('has every section at its full size, in order', () => {
    const sizes = Object.entries(dictionary).map(([section, texts]) => [section, countLeaves(texts)]);
    expect(sizes).toEqual(Object.entries(SECTION_SIZES));
  });

  it('has the paths, list lengths and placeholders of the English one', () => {
    expect(placeholdersByPath(dictionary)).toEqual(placeholdersByPath(en));
  });

  it('leaves no text empty and names no placeholder twice', () => {
    const faulty = textsByPath(dictionary).filter(([, text]) => {
      const placeholders = text.match(/\{\w+\}/g) ?? [];
      return text.trim() === '' || new Set(placeholders).size < placeholders.length;
    });
    expect(faulty).toEqual([]);
  });
});
