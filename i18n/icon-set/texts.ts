import type { en } from './en';

export type IconSetTextKey = keyof typeof en;

/** English defines the keys. All languages list them in the same order. */
export type IconSetTexts = Readonly<Record<IconSetTextKey, string>>;
