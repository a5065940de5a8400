// Writes our settings into the preferences file of the browser's profile.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

interface Settings {
  readonly [name: string]: unknown;
}

/** The browser must not offer to save passwords or addresses. Downloads are reported by the application itself. */
const OUR_SETTINGS: Settings = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  download_bubble: { partial_view_enabled: false },
  extensions: { theme: { system_theme: 1 } }, // the GTK theme, which `installTheme` sets
};

/** Call it only while the browser isn't running. */
export function writePreferences(profileFolder: string): void {
  const file = join(profileFolder, 'Default', 'Preferences');
  const stored = readSettings(file);
  const wanted = merge(stored, OUR_SETTINGS);
  if (JSON.stringify(wanted) === JSON.stringify(stored)) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(wanted));
}

/** Returns no settings for a new profile or a damaged file, which the browser would also replace. */
function readSettings(file: string): Settings {
  try {
    const settings: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isGroup(settings) ? settings : {};
  } catch {
    return {};
  }
}

function merge(stored: Settings, ours: Settings): Settings {
  const changed = Object.entries(ours).map(([name, value]) => {
    const old = stored[name];
    return [name, isGroup(value) ? merge(isGroup(old) ? old : {}, value) : value];
  });
  return { ...stored, ...Object.fromEntries(changed) };
}

function isGroup(value: unknown): value is Settings {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
