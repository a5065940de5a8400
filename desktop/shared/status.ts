/** The status of the host, and of the user's sign-in. */

/** Owner of local records: "guest", or "user:" and the user's id. */
export type StorageNamespace = string;

export type DesktopPlatform = 'darwin' | 'win32' | 'linux';

export type AuthMode = 'signed-in' | 'guest' | 'unknown';

export interface DesktopUser {
  readonly id: string;
  readonly email: string | null;
  readonly name: string | null;
}

export type CredentialStorage = 'development' | 'plaintext-fallback' | 'keychain' | 'safeStorage';

export interface DesktopAuthState {
  readonly mode: AuthMode;
  /** Set only in the mode `signed-in`. */
  readonly user: DesktopUser | null;
}

/** `userId` is null for guests. */
export const toUserNamespace = (userId: string | null | undefined): StorageNamespace =>
  userId ? `user:${userId}` : 'guest';

export const toStorageNamespace = ({ mode, user }: DesktopAuthState): StorageNamespace =>
  toUserNamespace(mode === 'signed-in' ? user?.id : null);

export interface DesktopAuthStatus extends DesktopAuthState {
  readonly remoteApiBaseUrl: string | null;
  readonly hasRemoteSession: boolean;
  readonly hasDeviceCredential: boolean;
  readonly deviceId: string | null;
  readonly credentialStorage: CredentialStorage;
}

export interface DesktopStatus {
  readonly appVersion: string;
  readonly appBuildNumber: string | null;
  readonly isPackaged: boolean;
  readonly platform: DesktopPlatform;
  readonly userDataPath: string;
  readonly assetsPath: string;
  readonly exportsPath: string;
  readonly databasePath: string;
  readonly paymentCallbackBaseUrl: string | null;
  readonly auth: DesktopAuthStatus;
  readonly localMcp: {
    readonly enabled: true;
    /** Null while the server isn't running. */
    readonly endpoint: string | null;
    readonly token: string;
  };
  readonly capabilities: {
    readonly localStorage: true;
    readonly nativeFileSystem: true;
    readonly localMcp: true;
    readonly styleEditorMcp: true;
    readonly hiddenRendererExport: true;
  };
}

/** The message to a user whom the service has signed out. */
export interface AuthRevokedNotice {
  readonly title: string;
  readonly message: string;
}
