/** Sample records for page tests. Pass only the fields that the test is about. */
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import type { DesktopStatus } from '@/desktop/shared/status';
import type { UpdateStatus } from '@/desktop/shared/updates';

/** The status of a guest or, with a user id, of a signed-in user. */
export function sampleStatus({ userId, ...given }: Partial<DesktopStatus> & { userId?: string } = {}): DesktopStatus {
  // Decides all fields of `auth` that depend on the session together, so that a guest never has a
  // user, a device or a credential by default. `userId` is taken out of the argument and doesn't
  // become a field of the status.
  const isSignedIn = userId !== undefined;
  // The given fields come last and replace whole values, not parts of them. Passing `auth`
  // therefore discards the one built from `userId`, and passing `capabilities` must list all of
  // them.
  return {
    appVersion: '0.22.2',
    appBuildNumber: '32.1',
    isPackaged: true,
    platform: 'linux',
    userDataPath: '/home/ada/.config/Glimbra',
    assetsPath: '/home/ada/.config/Glimbra/assets',
    exportsPath: '/home/ada/.config/Glimbra/exports',
    databasePath: '/home/ada/.config/Glimbra/glimbra-desktop.sqlite',
    paymentCallbackBaseUrl: null,
    auth: {
      mode: isSignedIn ? 'signed-in' : 'guest',
      user: isSignedIn ? { id: userId, email: 'ada@glimbra.example', name: 'Ada' } : null,
      remoteApiBaseUrl: 'https://glimbra.example',
      hasRemoteSession: isSignedIn,
      hasDeviceCredential: isSignedIn,
      deviceId: isSignedIn ? 'device_1' : null,
      credentialStorage: 'safeStorage',
    },
    localMcp: { enabled: true, endpoint: null, token: 'glb_local_token' },
    capabilities: {
      localStorage: true,
      nativeFileSystem: true,
      localMcp: true,
      styleEditorMcp: true,
      hiddenRendererExport: true,
    },
    ...given,
  };
}

export function sampleMaterial(given: Partial<DesktopMaterial> = {}): DesktopMaterial {
  // Settled before the record is built because `assetUrl` contains it. With the id "mat_2" the
  // address ends in "/mat_2", and a slash in an id would become "%2F".
  const id = given.id ?? 'mat_1';
  // Other fields aren't derived from each other: a test that changes `originalName` must also pass
  // a matching `mimeType` or `displayName` if it depends on them.
  return {
    id,
    namespace: 'guest',
    kind: 'uploaded',
    remoteId: null,
    remoteKind: null,
    remoteUrl: null,
    syncStatus: 'local',
    syncError: null,
    displayName: 'Rocket',
    originalName: 'rocket.png',
    mimeType: 'image/png',
    sizeBytes: 1024,
    width: null,
    height: null,
    hash: '0'.repeat(64),
    assetUrl: `glimbra-local://material/${encodeURIComponent(id)}`,
    createdAt: 1_767_225_600_000,
    updatedAt: 1_767_225_600_000,
    lastUsedAt: null,
    syncedAt: null,
    generationMeta: null,
    details: {},
    ...given,
  };
}

/** An installed application that may look for updates. */
export function sampleUpdateStatus(given: Partial<UpdateStatus> = {}): UpdateStatus {
  // `phase` and the `can…` flags are independent here. A test that sets another phase must also
  // pass the flags that belong to it, or `canDownload` and `canInstall` stay false.
  return {
    compatibility: { minimumVersion: null, required: false, checkedAt: null, error: false },
    phase: 'idle',
    currentVersion: '0.22.2',
    availableVersion: null,
    releaseName: null,
    releaseDate: null,
    releaseNotes: null,
    progress: null,
    error: null,
    feedUrl: null,
    autoDownload: false,
    isPackaged: true,
    canCheck: true,
    canDownload: false,
    canInstall: false,
    lastCheckedAt: null,
    lastInstallResult: null,
    updatedAt: 1_767_225_600_000,
    ...given,
  };
}

/** A response of the remote service for `api.request`: strings as they are, anything else as JSON. */
export function sampleResponse(data: unknown, status = 200): RemoteApiResponse {
  // A string isn't quoted, so '' gives a response of zero bytes, while `{}` gives the two bytes of
  // its JSON.
  const text = typeof data === 'string' ? data : JSON.stringify(data);
  // `ok` follows the status in the same way as in `fetch`: 299 is ok, 304 and 402 are not.
  return {
    ok: status >= 200 && status < 300,
    status,
    statusText: '',
    url: 'https://glimbra.example/api',
    headers: { 'content-type': typeof data === 'string' ? 'text/plain' : 'application/json' },
    data: new TextEncoder().encode(text),
  };
}

/**
 * Either one fixed response for all requests or a function that chooses by request, as `respond`
 * accepts them too.
 */
type Service = RemoteApiResponse | ((request: RemoteApiRequest) => RemoteApiResponse | Promise<RemoteApiResponse>);

/** For `api.request`: adds the empty preferences of a new user to the given service. */
export const withEmptyPreferences =
  (service: Service): Exclude<Service, RemoteApiResponse> =>
  (request) => {
    // Compares the whole address, which for the page's own origin is the path with its query. The
    // same path with a query goes on to the given service.
    if (request.url === '/api/user/preferences') return sampleResponse({ preferences: {} });
    return typeof service === 'function' ? service(request) : service;
  };
