/** Reads what belongs to the signed-in user: one request per user at a time, and no answer for a former one. */
import { getSessionUserId } from './session';

interface Running {
  readonly userId: string | null;
  readonly done: Promise<void>;
}

export interface UserRequest<State> {
  /**
   * Joins the request that runs for this user, or starts one. `load` never rejects; what it gives is stored if the user
   * is still the same. Otherwise only the loading mark goes, unless a newer request runs that needs it.
   */
  readonly run: (
    userId: string | null,
    load: () => Promise<Partial<State>>,
    store: (change: Partial<State> | { readonly isLoading: false }) => void,
  ) => Promise<void>;
  /** The next call starts afresh. */
  readonly forget: () => void;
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
    forget() {
      running = null;
    },
  };
}
