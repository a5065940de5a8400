import { textEnvironment } from './text-locale';

/** Our window is one of X11, under Wayland too, and only others of X11 can belong to it. */
const LIKE_OUR_WINDOW = { GDK_BACKEND: 'x11,*', QT_QPA_PLATFORM: 'xcb;wayland' };

/** For programs that show a dialog on Linux. */
export const dialogEnvironment = async ({ parent }: { readonly parent: number | null }) => ({
  ...(await textEnvironment()),
  ...(parent !== null && LIKE_OUR_WINDOW),
});
