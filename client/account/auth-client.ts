/**
 * What the service's sign-in endpoints can do for a page. Inside the desktop application, people sign in and out through
 * the host (`bridge.app`); all that concerns the account of who is signed in works there, too.
 */
import { type AuthRequestOptions, readResult, requestAuth } from './auth-request';
import { useSession } from './auth-session';
import { changeSharedSession } from './change-shared-session';
import { readInvitationList } from './invitation-codes';
import { addPasskey, signInWithPasskey } from './passkeys';
import { signInWithProvider } from './provider-sign-in';

interface Credentials {
  readonly email: string;
  readonly password: string;
}

export const authClient = {
  useSession,
  signIn: {
    email: (credentials: Credentials, options?: AuthRequestOptions) =>
      changeSharedSession(() => requestAuth('signInWithEmail', credentials, options)),
    social: signInWithProvider,
    passkey: signInWithPasskey,
  },
  signUp: {
    email: (
      account: Credentials & { readonly name: string; readonly invitationCode?: string },
      options?: AuthRequestOptions,
    ) => changeSharedSession(() => requestAuth('signUpWithEmail', account, options)),
  },
  signOut: () => changeSharedSession(() => requestAuth('signOut')),
  /** Mails a link that leads to `redirectTo`. The service doesn't tell whether it knows the address. */
  requestPasswordReset: (
    request: { readonly email: string; readonly redirectTo: string },
    options?: AuthRequestOptions,
  ) => requestAuth('requestPasswordReset', request, options),
  /** With `revokeOtherSessions`, the account is signed out everywhere else. */
  changePassword: (change: {
    readonly currentPassword: string;
    readonly newPassword: string;
    readonly revokeOtherSessions: boolean;
  }) => requestAuth('changePassword', change),
  /** The address changes when the link is opened that goes to the new one. */
  changeEmail: (change: { readonly newEmail: string; readonly callbackURL: string }) =>
    requestAuth('changeEmail', change),
  /** Status 429 when asked too often. */
  sendVerificationEmail: (request: { readonly email: string; readonly callbackURL: string }) =>
    requestAuth('sendVerificationEmail', request),
  passkey: {
    add: addPasskey,
    delete: (passkey: { readonly id: string }) => requestAuth('deletePasskey', passkey),
  },
  invitation: {
    list: async (options?: AuthRequestOptions) =>
      readResult(await requestAuth('listInvitations', undefined, options), readInvitationList),
    create: () => requestAuth('createInvitation', {}),
    /** For accounts without a quota. Without a code, the service makes one; `maxUses` null sets no limit. */
    createReusable: (request: { readonly code?: string; readonly maxUses: number | null }) =>
      requestAuth('createReusableInvitation', request),
    revoke: (code: { readonly codeId: string }) => requestAuth('revokeInvitation', code),
  },
};
