/** Tells open panels that the user is signing out, so that they clear the account's data. */
const USER_SIGN_OUT_EVENT = 'user-sign-out';

export function dispatchUserSignOut(): void {
  window.dispatchEvent(new Event(USER_SIGN_OUT_EVENT));
}

/** Returns a function that removes the listener. */
export function onUserSignOut(listener: () => void): () => void {
  window.addEventListener(USER_SIGN_OUT_EVENT, listener);
  return () => window.removeEventListener(USER_SIGN_OUT_EVENT, listener);
}
