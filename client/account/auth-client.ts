/**
 * The service's sign-in endpoints as functions for pages. In the desktop application, users sign in and out through the
 * host (`bridge.app`) instead, but the functions that manage the signed-in user's account also work there.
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
  /** Sends an e-mail with a link to `redirectTo`. The service doesn't reveal whether the address has an account. */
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
  /** The address changes once the user opens the link that is sent to the new one. */
  changeEmail: (change: { readonly newEmail: string; readonly callbackURL: string }) =>
    requestAuth('changeEmail', change),
  /** Fails with status 429 when called too often. */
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
    /** For accounts without a quota. Without a code, the service creates one. Null for `maxUses` sets no limit. */
    createReusable: (request: { readonly code?: string; readonly maxUses: number | null }) =>
      requestAuth('createReusableInvitation', request),
    revoke: (code: { readonly codeId: string }) => requestAuth('revokeInvitation', code),
  },
};
