import type { DesktopDeviceRecord } from '@/client/account/desktop-devices';
import type { UiDictionary } from '@/i18n';

type DeviceTexts = UiDictionary['userSettings']['security']['desktopDevices'];

const PLATFORM_NAMES: ReadonlyMap<string, string> = new Map([
  ['macos', 'macOS'],
  ['windows', 'Windows'],
  ['linux', 'Linux'],
]);

/** Uses the format of the system's language. */
const timeFormat = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

export function describeDeviceUse({ platform, lastUsedAt }: DesktopDeviceRecord, texts: DeviceTexts): string {
  return `${PLATFORM_NAMES.get(platform) ?? texts.unknownPlatform} · ${texts.lastUsed} ${formatTime(lastUsedAt, texts)}`;
}

function formatTime(time: DesktopDeviceRecord['lastUsedAt'], texts: DeviceTexts): string {
  if (time === null) return texts.never;
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? texts.unknown : timeFormat.format(date);
}
