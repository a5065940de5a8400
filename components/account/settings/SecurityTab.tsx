import { ChevronRight, MonitorOff, RectangleEllipsis, RefreshCw } from 'lucide-react';
import { IconButton, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { LoadFailure } from '../LoadFailure';
import { DeviceRow } from './DeviceRow';
import { SettingsTab } from './SettingsTab';
import type { DesktopDevices } from './use-desktop-devices';
import { useFadedEdges } from './use-faded-edges';

interface SecurityTabProps {
  readonly devices: DesktopDevices;
  readonly onChangePassword: () => void;
}

export function SecurityTab({ devices, onChangePassword }: SecurityTabProps) {
  const { changePassword, desktopDevices: texts } = useLanguage().t.userSettings.security;
  return (
    <SettingsTab>
      <button
        type="button"
        onClick={onChangePassword}
        className="flex w-full shrink-0 items-center gap-3 rounded-card bg-well px-3 py-2.5 text-left font-medium text-body text-fg transition-colors hover:bg-control-hover"
      >
        <RectangleEllipsis className="size-4 shrink-0 text-fg-muted" />
        <span className="flex-1">{changePassword}</span>
        <ChevronRight className="size-4 shrink-0 text-fg-muted" />
      </button>
      <div className="mt-4 mb-1 flex items-center justify-between">
        <h3 className="font-medium text-body text-fg">{texts.title}</h3>
        <IconButton
          label={texts.refresh}
          icon={<RefreshCw />}
          busy={devices.isLoading}
          className="-mr-1.5"
          onClick={() => void devices.load()}
        />
      </div>
      <DeviceList {...devices} />
    </SettingsTab>
  );
}

function DeviceList({ devices, currentId, isLoading, hasFailed, revokingId, load, revoke }: DesktopDevices) {
  const { desktopDevices: texts } = useLanguage().t.userSettings.security;
  const edges = useFadedEdges(isLoading || devices);
  if (isLoading) {
    return (
      <div className="flex h-24 items-center justify-center text-fg-muted">
        <Spinner className="size-5" />
      </div>
    );
  }
  if (devices.length === 0 && hasFailed) return <LoadFailure text={texts.loadFailed} onRetry={() => void load()} />;
  if (devices.length === 0) {
    return (
      <div className="flex h-24 flex-col items-center justify-center gap-2 text-fg-muted text-ui">
        <MonitorOff className="size-5" />
        {texts.empty}
      </div>
    );
  }
  return (
    <ul {...edges} className="-mr-1.5 max-h-55 overflow-y-auto pr-1.5">
      {devices.map((device) => (
        <DeviceRow
          key={device.deviceId}
          device={device}
          isCurrent={device.deviceId === currentId}
          isRevoking={device.deviceId === revokingId}
          onRevoke={() => void revoke(device.deviceId)}
        />
      ))}
    </ul>
  );
}
