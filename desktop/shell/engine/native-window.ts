// Finds a browser's window on the X server, and gives it our title and icon from the start.
import { images, readPixels } from '../images';
import { PAGE_HOST } from '../page/protocol';
import type { Browser } from './browser';
import type { X11 } from './x11';

export interface NativeWindow {
  /** Connected for as long as the browser runs. */
  readonly x11: X11;
  readonly id: number;
}

export interface WindowAppearance {
  readonly title: string;
  /** Path of a PNG file. */
  readonly icon?: string;
}

const ICON_SIZE = { width: 128, height: 128 };

/** Resolves to null when only the browser itself can control its window. */
export async function findNativeWindow(
  browser: Browser,
  connecting: Promise<X11 | null>,
  appearance: WindowAppearance,
): Promise<NativeWindow | null> {
  const x11 = await connecting;
  if (!x11) return null;
  browser.exited.then(() => x11.disconnect());
  const id = await x11.awaitWindow(browser.processId, PAGE_HOST);
  if (id === null) return null;
  setTitleAndIcon(x11, id, appearance).catch(() => {}); // the browser has just ended
  return { x11, id };
}

/** Without this, the browser shows a URL until the page has a title, and one tiny icon for all sizes. */
async function setTitleAndIcon(x11: X11, window: number, { title, icon = '' }: WindowAppearance): Promise<void> {
  const titleProperty = { name: '_NET_WM_NAME', type: 'UTF8_STRING', bits: 8, value: Buffer.from(title) } as const;
  await x11.correct(window, { ...titleProperty, isWrong: (current) => current.includes(PAGE_HOST) });

  const image = await images.load(icon);
  if (image.isEmpty) return;
  const { width, height, argb } = await readPixels(await image.resize(ICON_SIZE));
  const value = Buffer.concat([Buffer.from(Uint32Array.of(width, height).buffer), argb.swap32()]);
  const iconProperty = { name: '_NET_WM_ICON', type: 'CARDINAL', bits: 32, value } as const;
  await x11.correct(window, { ...iconProperty, isWrong: (current) => !current.equals(value) });
}
