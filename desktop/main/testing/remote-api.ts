// The host's client for the remote service with a real store, for tests against the stand-in service.
import { vi } from 'vitest';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import type { AuthRevokedNotice } from '@/desktop/shared/status';
import { DesktopRemoteApiProxy, type RemoteApiOptions } from '../remote-api/remote-api-proxy';
import type { DesktopStore } from '../store/desktop-store';
import { openTestStore } from './test-store';

export interface TestRemoteApi {
  readonly store: DesktopStore;
  readonly remoteApi: DesktopRemoteApiProxy;
  /** The URLs that were opened in the system's browser. */
  readonly openedUrls: string[];
  readonly notices: AuthRevokedNotice[];
  /** Signs in through the browser like a user. The stand-in service must expect the sign-in. */
  signIn(): Promise<void>;
}

/** `GLIMBRA_API_BASE_URL` must contain the URL of the service. */
export async function createTestRemoteApi(options: Partial<RemoteApiOptions> = {}): Promise<TestRemoteApi> {
  const store = await openTestStore();
  const openedUrls: string[] = [];
  const notices: AuthRevokedNotice[] = [];
  const remoteApi = new DesktopRemoteApiProxy(store, {
    openExternal: async (url) => {
      openedUrls.push(url);
    },
    notifyAuthRevoked: (notice) => notices.push(notice),
    ...options,
  });
  const signIn = () =>
    new Promise<void>((onComplete, onError) => {
      remoteApi.signInWithBrowser({ onComplete, onError }).catch(onError);
    });
  return { store, remoteApi, openedUrls, notices, signIn };
}

export const createRequest = (url: string, given: Partial<RemoteApiRequest> = {}): RemoteApiRequest => ({
  url,
  method: 'GET',
  headers: {},
  body: { kind: 'empty' },
  ...given,
});

export const silenceWarnings = () => vi.spyOn(console, 'warn').mockImplementation(() => {});
