import { textEnvironment } from './text-locale';

/** The application's window uses X11 even under Wayland, and only other X11 windows can be attached to it. */
const X11_VARIABLES = { GDK_BACKEND: 'x11,*', QT_QPA_PLATFORM: 'xcb;wayland' };

/** Returns the environment variables for programs that show a dialog on Linux. */
export const dialogEnvironment = async ({ parent }: { readonly parent: number | null }) => ({
  ...(await textEnvironment()),
  ...(parent !== null && X11_VARIABLES),
});
