// Adds the device id to the pages' own requests to the remote service, and detects when the device was signed out.
import type { RequestHook } from '@/desktop/shell/types';
import { getRemoteApiBaseUrl } from '../../configuration';
import { DESKTOP_DEVICE_ID_HEADER } from '../../remote-api/service-request';
import { DESKTOP_DEVICE_AUTH_REVOKED_HEADER } from '../../remote-api/service-response';
import type { DesktopHost } from '../host';

/** Renews the session. Gets no device header because its body names the device. */
const REFRESH_PATH = '/api/auth/desktop/refresh-session';

/** Throws when the service's configured URL is invalid. */
export function registerDesktopWebRequestAuth(host: DesktopHost): void {
  const { origin } = new URL(getRemoteApiBaseUrl());
  host.shell.setRequestHook(createRequestAuth(host, origin));
}

const createRequestAuth = (host: DesktopHost, origin: string): RequestHook => ({
  origin,
  beforeRequest: (requestUrl): Record<string, string> => {
    const url = URL.canParse(requestUrl) ? new URL(requestUrl) : null;
    const isForService = url?.origin === origin && url.pathname.startsWith('/api/') && url.pathname !== REFRESH_PATH;
    if (!isForService || host.store?.getAuthState().mode !== 'signed-in') return {};
    const { deviceId } = host.store.getDeviceCredential() ?? {};
    return deviceId ? { [DESKTOP_DEVICE_ID_HEADER]: deviceId } : {};
  },
  onResponse: ({ status, headers }) => {
    if ((status === 401 || status === 403) && headers[DESKTOP_DEVICE_AUTH_REVOKED_HEADER] === 'revoked') {
      host.remoteApi?.handleAuthRevoked();
    }
  },
});
