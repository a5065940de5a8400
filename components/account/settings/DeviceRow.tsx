import { LogOut, Unplug } from 'lucide-react';
import type { DesktopDeviceRecord } from '@/client/account/desktop-devices';
import { Badge, Ellipsis, IconButton } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { describeDeviceUse } from './device-texts';

interface DeviceRowProps {
  readonly device: DesktopDeviceRecord;
  readonly isCurrent: boolean;
  readonly isRevoking: boolean;
  readonly onRevoke: () => void;
}

export function DeviceRow({ device, isCurrent, isRevoking, onRevoke }: DeviceRowProps) {
  const texts = useLanguage().t.userSettings.security.desktopDevices;
  return (
    <li className="flex items-center gap-3 border-line border-b py-2 last:border-b-0">
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <Ellipsis className="font-medium text-body text-fg">{device.deviceName || texts.defaultName}</Ellipsis>
          {isCurrent && <Badge className="bg-primary-soft text-primary">{texts.current}</Badge>}
          {device.isRevoked && <Badge>{texts.revoked}</Badge>}
        </div>
        <Ellipsis className="text-fg-muted text-ui">{describeDeviceUse(device, texts)}</Ellipsis>
      </div>
      <IconButton
        label={isCurrent ? texts.revokeCurrentTitle : texts.revokeTitle}
        icon={isCurrent ? <LogOut /> : <Unplug />}
        busy={isRevoking}
        disabled={device.isRevoked}
        // Red because there is no confirmation.
        className="hover:text-destructive focus-visible:text-destructive"
        onClick={onRevoke}
      />
    </li>
  );
}
