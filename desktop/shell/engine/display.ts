// Finds a display that a browser could open its window on.
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { X11 } from './x11';

/** `none` runs the same page without a window. */
export type Display = 'x11' | 'wayland' | 'native' | 'none';

export interface DisplaySearch {
  readonly platform: NodeJS.Platform;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly hasX11?: () => Promise<boolean>;
}

async function answersX11(): Promise<boolean> {
  const x11 = await X11.connect();
  x11?.disconnect();
  return x11 !== null;
}

/** The displays that answer, best first. Only X11 can really hide a window, so it comes first under Wayland too. */
export async function findDisplays({ platform, env, hasX11 = answersX11 }: DisplaySearch): Promise<readonly Display[]> {
  if (platform === 'darwin' || platform === 'win32') return ['native'];
  const displays: Display[] = [];
  if (env.DISPLAY && (await hasX11())) displays.push('x11');
  const socket = resolve(env.XDG_RUNTIME_DIR ?? '/run', env.WAYLAND_DISPLAY ?? 'none');
  if (env.WAYLAND_DISPLAY && existsSync(socket)) displays.push('wayland');
  return displays;
}

export function displayFlags(display: Display): readonly string[] {
  switch (display) {
    case 'native':
      return [];
    case 'none':
      return ['--headless'];
    default:
      return [`--ozone-platform=${display}`];
  }
}
