import { textEnvironment } from './text-locale';

/** The application's window uses X11 even under Wayland, and only other X11 windows can be attached to it. */
const LIKE_OUR_WINDOW = { GDK_BACKEND: 'x11,*', QT_QPA_PLATFORM: 'xcb;wayland' };

/** Returns the environment variables for programs that show a dialog on Linux. */
export const dialogEnvironment = async ({ parent }: { readonly parent: number | null }) => ({
  ...(await textEnvironment()),
  ...(parent !== null && LIKE_OUR_WINDOW),
});
