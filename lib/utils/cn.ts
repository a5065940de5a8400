import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// The theme's own names, so that `text-ui` and `text-fg` don't count as two sizes or two colours.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['meta', 'ui', 'body', 'title', 'display'],
      radius: ['chip', 'control', 'card', 'float', 'dialog'],
      shadow: ['menu', 'tile', 'dialog', 'stage'],
      spacing: ['control-sm', 'control', 'control-lg', 'action', 'row', 'header', 'sidebar', 'side-panel'],
    },
  },
});

/** Joins class names; of two that set the same property the later one wins. */
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes));
}
