import { describe, expect, it } from 'vitest';
import { en } from './en';
import { ja } from './ja';
import { ko } from './ko';
import type { UiDictionary } from './ui-dictionary';
import { zh } from './zh';

type Texts = string | readonly Texts[] | { readonly [key: string]: Texts };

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
