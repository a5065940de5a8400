import type { en } from './en';

export type IconSetTextKey = keyof typeof en;

/** English has the keys; the order is the same in all languages. */
export type IconSetTexts = Readonly<Record<IconSetTextKey, string>>;
