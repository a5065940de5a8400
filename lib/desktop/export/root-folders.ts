/** The presets that write into a platform project, with the top-level folders they write to. */
export const DESKTOP_EXPORT_PROJECT_ROOT_FOLDERS = {
  android: ['android'],
  ios: ['Assets.xcassets'],
  macos: ['Assets.xcassets', 'Resources'],
  flutter: ['android', 'ios', 'macos', 'linux', 'windows', 'snap'],
  'react-native': ['android', 'ios'],
  ionic: ['android', 'ios'],
  'kotlin-compose': ['androidApp', 'iosApp'],
  tauri: ['src-tauri'],
} as const satisfies Readonly<Record<string, readonly string[]>>;

export type ProjectPreset = keyof typeof DESKTOP_EXPORT_PROJECT_ROOT_FOLDERS;

export const isProjectPreset = (preset: string): preset is ProjectPreset =>
  Object.hasOwn(DESKTOP_EXPORT_PROJECT_ROOT_FOLDERS, preset);
