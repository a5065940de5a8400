/** Requests data of the signed-in user, one request per user at a time. Discards responses for a previous user. */
import { getSessionUserId } from './session';

interface Running {
  readonly userId: string | null;
  readonly done: Promise<void>;
}

export interface UserRequest<State> {
  /**
   * Joins the pending request for this user, or starts one. `load` must not reject. Its result is stored if the user is
   * still the same. Otherwise only `isLoading` is reset, unless a newer request is pending.
   */
  readonly run: (
    userId: string | null,
    load: () => Promise<Partial<State>>,
    store: (change: Partial<State> | { readonly isLoading: false }) => void,
  ) => Promise<void>;
  /** Makes the next call start a new request. */
  readonly reset: () => void;
}

export function createUserRequest<State>(): UserRequest<State> {
  let running: Running | null = null;

  return {
    run(userId, load, store) {
      if (running?.userId === userId) return running.done;
      const done = load().then((change) => {
        const isNewest = running === own;
        if (isNewest) running = null;
        if (getSessionUserId() === userId) store(change);
        else if (isNewest) store({ isLoading: false });
      });
      const own: Running = { userId, done };
      running = own;
      return done;
    },
    reset() {
      running = null;
    },
  };
}
