/** Tells open panels that the account is being signed out, so that they drop what they show of it. */
const USER_SIGN_OUT_EVENT = 'user-sign-out';

export function dispatchUserSignOut(): void {
  window.dispatchEvent(new Event(USER_SIGN_OUT_EVENT));
}

/** Gives what takes the listener off. */
export function onUserSignOut(listener: () => void): () => void {
  window.addEventListener(USER_SIGN_OUT_EVENT, listener);
  return () => window.removeEventListener(USER_SIGN_OUT_EVENT, listener);
}
