// Chooses an icon that matches the words of a prompt, so that the result resembles the prompt.
import { createRequire } from 'node:module';

interface IconCollection {
  readonly icons: Readonly<Record<string, { readonly body: string }>>;
  readonly aliases?: Readonly<Record<string, { readonly parent: string }>>;
}

let collection: { readonly names: readonly string[]; readonly set: IconCollection } | undefined;

function getCollection() {
  if (!collection) {
    const set: IconCollection = createRequire(import.meta.url)('@iconify-json/lucide/icons.json');
    collection = { names: Object.keys(set.icons), set };
  }
  return collection;
}

/** A hash of the text, evenly distributed over 32 bits. */
export function hashText(text: string): number {
  let hash = 2_166_136_261;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16_777_619);
  // Mixes the bits because the lowest ones would otherwise depend mostly on the last letter.
  hash = Math.imul(hash ^ (hash >>> 15), 2_246_822_507);
  return (hash ^ (hash >>> 13)) >>> 0;
}

/** The SVG content of an icon on 24 × 24 units, painted with `currentColor`. */
export function findIcon(text: string): string {
  const { names, set } = getCollection();
  for (const word of text.toLowerCase().match(/[a-z0-9]+/g) ?? []) {
    const body = findByName(set, word) ?? (word.endsWith('s') ? findByName(set, word.slice(0, -1)) : undefined);
    if (body) return body;
  }
  const name = names[hashText(text) % names.length] ?? '';
  return set.icons[name]?.body ?? '';
}

function findByName({ icons, aliases = {} }: IconCollection, word: string): string | undefined {
  if (Object.hasOwn(icons, word)) return icons[word]?.body;
  return Object.hasOwn(aliases, word) ? icons[aliases[word]?.parent ?? '']?.body : undefined;
}
