import type { en } from './en';

/** The structure of `T`, with any string in place of its texts. */
type TextsLike<T> = T extends string
  ? string
  : T extends readonly (infer Item)[]
    ? readonly TextsLike<Item>[]
    : { readonly [Key in keyof T]: TextsLike<T[Key]> };

/** All texts of the pages in one language, in the structure of the English dictionary. */
export type UiDictionary = TextsLike<typeof en>;
