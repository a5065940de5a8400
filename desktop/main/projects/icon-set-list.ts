// The `Contents.json` of an Xcode icon set: which image is for which device.
import { isRecord } from '@/lib/utils/records';

export type ListedImage = Readonly<Record<string, unknown>>;
export type AppleSystem = 'mac' | 'watch' | 'phone';

/** Empty when the list is damaged. */
export function readListedImages(contents: string): readonly ListedImage[] {
  try {
    const { images }: { readonly images?: unknown } = JSON.parse(contents);
    return Array.isArray(images) ? images.filter(isRecord) : [];
  } catch {
    return [];
  }
}

/** "universal" stands for phones and tablets, unless the image names another system. */
export function getAppleSystem({ idiom, platform }: ListedImage): AppleSystem {
  const names = [platform, idiom].join(' ');
  if (/\bwatch/.test(names)) return 'watch';
  return /\bmac/.test(names) ? 'mac' : 'phone';
}
