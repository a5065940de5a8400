// The browser's settings, which it keeps in its profile together with much else.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

interface Settings {
  readonly [name: string]: unknown;
}

/** An application offers to save neither passwords nor addresses, and says itself what became of a file. */
const OURS: Settings = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  download_bubble: { partial_view_enabled: false },
  extensions: { theme: { system_theme: 1 } }, // GTK's, which is ours
};

/** Call it while the browser doesn't run. */
export function writePreferences(profileFolder: string): void {
  const file = join(profileFolder, 'Default', 'Preferences');
  const stored = readSettings(file);
  const wanted = merge(stored, OURS);
  if (JSON.stringify(wanted) === JSON.stringify(stored)) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(wanted));
}

/** None in a new profile, nor in one whose file is damaged: the browser starts that anew too. */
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
