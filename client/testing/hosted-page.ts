// Runs page code without a browser, but with a real host and the stand-in service, where a user is signed in.
import { vi } from 'vitest';
import { createBridge } from '@/desktop/bridge/create-bridge.page';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { startTestHost } from '@/desktop/main/testing/test-host';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { FakeShell, FakeWindow } from '@/desktop/shell/testing/fake-shell';
import type { Service } from '@/service';
import { TestClient } from '@/service/testing/client';
import { useSessionStore } from '@/stores/session';
import { desktopStatusToSession } from '../account/desktop-session';

export interface HostedPage {
  readonly host: DesktopHost;
  readonly bridge: DesktopBridge;
  /** Makes page code use this host. */
  enter(): void;
}

/** Clean up with `endTestHosts` and `vi.unstubAllGlobals`. */
export async function openHostedPage(service: Service, email?: string): Promise<DesktopHost> {
  const { host, enter } = await startHostedPage(service, email);
  enter();
  return host;
}

/** For tests with several devices. When `email` is null, the device has no signed-in user. */
export async function startHostedPage(
  service: Service,
  email: string | null = 'pro@glimbra.example',
  folder?: string,
): Promise<HostedPage> {
  vi.stubEnv('GLIMBRA_API_BASE_URL', service.origin);
  const { host, shell, window } = await startTestHost({ folder });
  if (email) await signIn(host, service, email);
  const transport = connect(window(), (channel, message) =>
    shell.messaging.call({ page: window().page, window: window() }, channel, message),
  );
  const bridge = createBridge(transport);
  const enter = () => {
    stubPage(shell);
    if (!('localStorage' in globalThis)) stubLocalStorage();
    vi.stubGlobal('glimbra', bridge);
    useSessionStore.getState().setSession(host.store && desktopStatusToSession(host.store.getStatus(null)));
  };
  return { host, bridge, enter };
}

/** Signs a user in, as if that had happened before the start. */
export async function signIn({ store }: DesktopHost, { origin }: Service, email: string): Promise<void> {
  const client = new TestClient(origin);
  const { body } = await client.signIn(email);
  const user = body.user as { readonly id: string; readonly name: string };
  store?.setSignedInUser({ id: user.id, email, name: user.name });
  store?.mergeRemoteSetCookieHeaders([client.cookie], origin);
  store?.setDeviceCredential({ deviceId: client.deviceId, credential: client.credential, expiresAt: null });
}

/** Returns the stored entries for inspection. `vi.unstubAllGlobals` removes the stub. */
export function stubLocalStorage(): Map<string, string> {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  return stored;
}

const globalFetch = globalThis.fetch;

/**
 * The browser globals that page modules expect. They remain after a test for work that it started but didn't await:
 * such work finds no host and ends, as in a page.
 */
const events = new EventTarget();
Object.assign(globalThis, {
  window: globalThis,
  document: Object.assign(new EventTarget(), { visibilityState: 'visible', querySelector: () => null }),
  location: new URL('http://renderer.glimbra.localhost/desktop/'),
  addEventListener: events.addEventListener.bind(events),
  dispatchEvent: events.dispatchEvent.bind(events),
});

function stubPage({ schemeHandlers }: FakeShell): void {
  vi.stubGlobal('navigator', { onLine: true });
  // The page's server also serves the images of the host.
  vi.stubGlobal('fetch', async (input: string | URL | Request, options?: RequestInit) => {
    const [, path] = /^\/glimbra-local\/(.+)/.exec(String(input)) ?? [];
    const handler = schemeHandlers.get('glimbra-local');
    if (!path || !handler) return globalFetch(input, options);
    return handler(new Request(`glimbra-local://${path}`, { headers: { 'Sec-Fetch-Dest': 'empty' } }));
  });
}

type Call = (channel: string, message: unknown) => Promise<unknown>;

/** Messages are cloned, as the real transport does. */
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
