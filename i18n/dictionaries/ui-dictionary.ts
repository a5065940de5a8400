import type { en } from './en';

/** The same paths and kinds of leaf, with any text in the leaves. */
type TextsLike<T> = T extends string
  ? string
  : T extends readonly (infer Item)[]
    ? readonly TextsLike<Item>[]
    : { readonly [Key in keyof T]: TextsLike<T[Key]> };

/** Every text of the pages in one language. English sets the shape. */
export type UiDictionary = TextsLike<typeof en>;
