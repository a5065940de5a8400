/** The desktop applications that can restore a session for the account. */
import { isRecord, toText } from '@/lib/utils/records';
import { requestAccount } from './account-request';

export interface DesktopDeviceRecord {
  readonly deviceId: string;
  /** May be empty. */
  readonly deviceName: string;
  /** "macos", "windows", "linux", or a value that a newer service has added. */
  readonly platform: string;
  readonly isRevoked: boolean;
  readonly lastUsedAt: string | number | null;
}

export async function listDesktopDevices(signal?: AbortSignal): Promise<readonly DesktopDeviceRecord[]> {
  const failure = 'Failed to load Desktop devices';
  const body = await requestAccount('/api/auth/desktop/devices', { signal, failure });
  if (!body) throw new Error(failure);
  return Array.isArray(body.devices) ? body.devices.filter(isRecord).map(readDevice) : [];
}

/** Checks the list after a failure, because the device may have been revoked even though the response was lost. */
export async function revokeDesktopDevice(deviceId: string, failure: string): Promise<void> {
  try {
    await requestAccount('/api/auth/desktop/revoke-device', { method: 'POST', body: { deviceId }, failure });
  } catch (error) {
    const devices = await listDesktopDevices().catch(() => null);
    if (!devices || devices.some((device) => device.deviceId === deviceId && !device.isRevoked)) throw error;
  }
}

function readDevice({ deviceId, deviceName, platform, status, lastUsedAt }: Record<string, unknown>) {
  return {
    deviceId: String(deviceId),
    deviceName: toText(deviceName),
    platform: toText(platform),
    isRevoked: status === 'revoked',
    lastUsedAt: typeof lastUsedAt === 'number' ? lastUsedAt : toText(lastUsedAt) || null,
  };
}
