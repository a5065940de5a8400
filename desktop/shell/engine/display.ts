// Finds the displays on which a browser could open its window.
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { X11 } from './x11';

/** `none` runs the same page without a window. */
export type Display = 'x11' | 'wayland' | 'native' | 'none';

export interface System {
  readonly platform: NodeJS.Platform;
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** The displays to try, best first. X11 precedes Wayland because only X11 can really hide a window. */
export function listDisplays({ platform, env }: System): readonly Display[] {
  if (platform === 'darwin' || platform === 'win32') return ['native'];
  const displays: Display[] = [];
  if (env.DISPLAY) displays.push('x11');
  if (env.WAYLAND_DISPLAY) displays.push('wayland');
  return displays;
}

/** Identifies a display. Some terminals write ":0.0" for ":0". */
export function getDisplayName(display: Display, env: System['env']): string | undefined {
  if (display === 'x11') return env.DISPLAY?.replace(/\.0$/, '');
  return display === 'wayland' ? env.WAYLAND_DISPLAY : undefined;
}

async function canConnectToX11(): Promise<boolean> {
  const x11 = await X11.connect();
  x11?.disconnect();
  return x11 !== null;
}

export async function hasDisplay(system: System, hasX11 = canConnectToX11): Promise<boolean> {
  const displays = listDisplays(system);
  const { XDG_RUNTIME_DIR: folder = '/run', WAYLAND_DISPLAY: socket = '' } = system.env;
  return (
    displays.includes('native') ||
    (displays.includes('wayland') && existsSync(resolve(folder, socket))) ||
    (displays.includes('x11') && (await hasX11()))
  );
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
