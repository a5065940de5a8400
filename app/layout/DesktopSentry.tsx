/** The desktop application reports its errors from the host; pages add nothing. */
export function DesktopSentry() {
  return null;
}
