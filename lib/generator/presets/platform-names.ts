// What the application calls each platform, and the symbol beside its name.

interface Platform {
  /** Of the name in the dictionaries. */
  readonly key: string;
  readonly name: string;
  readonly icon: string;
}

const platforms: Readonly<Record<string, Platform>> = {
  web: { key: 'web', name: 'Web', icon: 'lucide:globe' },
  pwa: { key: 'pwa', name: 'PWA', icon: 'lucide:chrome' },
  android: { key: 'android', name: 'Android', icon: 'devicon:android' },
  ios: { key: 'ios', name: 'iOS', icon: 'simple-icons:apple' },
  macos: { key: 'macos', name: 'macOS', icon: 'simple-icons:apple' },
  windows: { key: 'windows', name: 'Windows', icon: 'devicon:windows8' },
  'chrome-extension': { key: 'chromeExtension', name: 'Chrome Extension', icon: 'lucide:puzzle' },
  qt: { key: 'qt', name: 'Qt', icon: 'simple-icons:qt' },
  wpf: { key: 'wpf', name: 'WPF', icon: 'lucide:panels-top-left' },
  xamarin: { key: 'xamarin', name: 'Xamarin', icon: 'simple-icons:xamarin' },
  electron: { key: 'electron', name: 'Electron', icon: 'simple-icons:electron' },
  flutter: { key: 'flutter', name: 'Flutter', icon: 'devicon:flutter' },
  'kotlin-compose': { key: 'kotlinCompose', name: 'Kotlin Compose', icon: 'simple-icons:kotlin' },
  ionic: { key: 'ionic', name: 'Ionic', icon: 'simple-icons:ionic' },
  expo: { key: 'expo', name: 'Expo', icon: 'simple-icons:expo' },
  lynx: { key: 'lynx', name: 'Lynx', icon: 'lucide:zap' },
  tauri: { key: 'tauri', name: 'Tauri', icon: 'simple-icons:tauri' },
  java: { key: 'java', name: 'Java Packaging', icon: 'devicon:java' },
  'react-native': { key: 'reactNative', name: 'React Native', icon: 'devicon:react' },
  unity: { key: 'unity', name: 'Unity', icon: 'devicon:unity' },
  unreal: { key: 'unreal', name: 'Unreal', icon: 'simple-icons:unrealengine' },
  godot: { key: 'godot', name: 'Godot', icon: 'simple-icons:godotengine' },
  miniprogram: { key: 'miniprogram', name: 'WeChat Mini Program', icon: 'simple-icons:wechat' },
  taro: { key: 'taro', name: 'Taro', icon: 'lucide:package' },
  uniapp: { key: 'uniapp', name: 'uni-app', icon: 'lucide:app-window' },
};

/** The platforms that the editor knows. Lists are shown in the order of the preset catalogue, not in this one. */
export const PLATFORM_ORDER: readonly string[] = Object.keys(platforms);

export const PLATFORM_DISPLAY_NAMES = pick(({ name }) => name);
export const PLATFORM_ICON_NAMES = pick(({ icon }) => icon);

/** The platform's name in the language of `names`, else in English; an unknown id names itself. */
export function getPlatformDisplayName(id: string, names?: Readonly<Record<string, string>> | null): string {
  const platform = Object.hasOwn(platforms, id) ? platforms[id] : undefined;
  return platform ? names?.[platform.key] || platform.name : id;
}

function pick(read: (platform: Platform) => string): Readonly<Record<string, string>> {
  return Object.fromEntries(Object.entries(platforms).map(([id, platform]) => [id, read(platform)]));
}
