// Page code without a browser, but with a real host behind its bridge. Somebody is signed in at the stand-in service.
import { vi } from 'vitest';
import { createBridge } from '@/desktop/bridge/create-bridge.page';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { startTestHost } from '@/desktop/main/testing/test-host';
import type { FakeWindow } from '@/desktop/shell/testing/fake-shell';
import type { Service } from '@/service';
import { TestClient } from '@/service/testing/client';
import { useSessionStore } from '@/stores/session';
import { desktopStatusToSession } from '../account/desktop-session';

/** `endTestHosts` and `vi.unstubAllGlobals` end it. */
export async function openHostedPage(service: Service, email = 'pro@glimbra.example'): Promise<DesktopHost> {
  vi.stubEnv('GLIMBRA_API_BASE_URL', service.origin);
  const { host, shell, window } = await startTestHost();
  await signIn(host, service, email);
  stubPage();
  const transport = connect(window(), (channel, message) =>
    shell.messaging.call({ page: window().page, window: window() }, channel, message),
  );
  vi.stubGlobal('glimbra', createBridge(transport));
  useSessionStore.getState().setSession(host.store && desktopStatusToSession(host.store.getStatus(null)));
  return host;
}

/** As if it had been done before the start. */
async function signIn({ store }: DesktopHost, { origin }: Service, email: string): Promise<void> {
  const client = new TestClient(origin);
  const { body } = await client.signIn(email);
  const user = body.user as { readonly id: string; readonly name: string };
  store?.setSignedInUser({ id: user.id, email, name: user.name });
  store?.mergeRemoteSetCookieHeaders([client.cookie], origin);
  store?.setDeviceCredential({ deviceId: client.deviceId, credential: client.credential, expiresAt: null });
}

/** What the page's own modules expect of a browser. */
function stubPage(): void {
  const events = new EventTarget();
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', document);
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('location', new URL('http://renderer.glimbra.localhost/desktop/'));
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events));
  vi.stubGlobal('dispatchEvent', events.dispatchEvent.bind(events));
}

type Call = (channel: string, message: unknown) => Promise<unknown>;

/** Whatever crosses is copied, as on its real way. */
function connect({ page }: FakeWindow, call: Call): Parameters<typeof createBridge>[0] {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const record = page.send.bind(page);
  vi.spyOn(page, 'send').mockImplementation((channel, payload) => {
    record(channel, payload);
    for (const listener of [...(listeners.get(channel) ?? [])]) listener(structuredClone(payload));
  });
  return {
    call: async (channel, message) => structuredClone(await call(channel, structuredClone(message))),
    send: () => {},
    on(channel, listener) {
      const channelListeners = listeners.get(channel) ?? new Set();
      listeners.set(channel, channelListeners.add(listener));
      return () => channelListeners.delete(listener);
    },
  };
}
