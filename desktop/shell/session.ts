// The desktop session that a process belongs to. The host takes over that of whoever starts it again: it may have none,
// started by an agent or over SSH, or its user may now work on the same machine from afar, in a session of its own.

/** The names of variables of the environment. */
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

/** A session without a display is no gain. */
export function adoptSession(env: Record<string, string | undefined>, session: DesktopSession): void {
  if (!session.DISPLAY && !session.WAYLAND_DISPLAY) return;
  for (const name of SESSION_VARIABLES) {
    if (session[name] === undefined) delete env[name];
    else env[name] = session[name];
  }
}
