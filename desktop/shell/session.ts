// The desktop session that a process belongs to. When the application is started again, the running host takes over the
// session of that start: the host may have none, if it was started by an agent or over SSH, or the user may now work on
// the same machine remotely, in another session.

/** The environment variables that describe a session. */
const SESSION_VARIABLES = [
  'DISPLAY',
  'XAUTHORITY',
  'WAYLAND_DISPLAY',
  'XDG_RUNTIME_DIR',
  'XDG_CURRENT_DESKTOP',
  'DBUS_SESSION_BUS_ADDRESS',
] as const;

export type DesktopSession = { readonly [Name in (typeof SESSION_VARIABLES)[number]]?: string };

export function pickSession(env: Readonly<Record<string, unknown>>): DesktopSession {
  const known = SESSION_VARIABLES.map((name) => [name, env[name]] as const);
  return Object.fromEntries(known.filter(([, value]) => typeof value === 'string' && value !== ''));
}

/** Ignores a session without a display. */
export function adoptSession(env: Record<string, string | undefined>, session: DesktopSession): void {
  if (!session.DISPLAY && !session.WAYLAND_DISPLAY) return;
  for (const name of SESSION_VARIABLES) {
    if (session[name] === undefined) delete env[name];
    else env[name] = session[name];
  }
}
