// The user deletes the account. The service's answer may get lost: then the next request tells whether it is gone.
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { DesktopStore } from '../store/desktop-store';
import { parseResponseData } from './service-answer';

/** Holds the owner who has asked for it: the host may end before the service has answered. */
const ASKED_KEY = 'account_deletion_asked';

export const isAccountDeletion = ({ method, url }: RemoteApiRequest): boolean =>
  method === 'DELETE' && /^\/api\/user\/delete(\?|$)/.test(url);

export class AccountDeletion {
  readonly #store: DesktopStore;
  /** Ends the sign-in. The owner's records are still there. */
  readonly #endSignIn: () => void;
  #isUnderWay = false;

  constructor(store: DesktopStore, endSignIn: () => void) {
    this.#store = store;
    this.#endSignIn = endSignIn;
  }

  async run(
    request: RemoteApiRequest,
    send: (request: RemoteApiRequest) => Promise<RemoteApiResponse>,
  ): Promise<RemoteApiResponse> {
    const owner = this.#store.getActiveNamespace();
    this.#store.setSetting(ASKED_KEY, owner);
    this.#isUnderWay = true;
    try {
      const result = await send(request).catch((error: unknown) => ({ status: 0, error }));
      // An account that is gone is refused here, and ends by that.
      const sign = result.status > 0 && result.status < 500 ? null : await send(toQuestion(request)).catch(() => null);
      if (!this.#isAskedBy(owner)) return createConfirmation(request);
      if ('error' in result) {
        if (sign?.ok) this.#forgetQuestion();
        throw result.error;
      }
      if (result.ok && !parseResponseData(result).error) this.#end(owner);
      else if (!sign || sign.ok) this.#forgetQuestion();
      return result;
    } finally {
      this.#isUnderWay = false;
    }
  }

  /** True when the session is refused because the account was deleted, as its user has asked here. */
  endRefused(refusal: string): boolean {
    const owner = this.#store.getActiveNamespace();
    if (!/user no longer exists/i.test(refusal) || !this.#isAskedBy(owner)) return false;
    this.#end(owner);
    return true;
  }

  /** The service knows the account. */
  noteSignOfLife(): void {
    if (!this.#isUnderWay) this.#forgetQuestion();
  }

  /** First the sign-in: whatever still works for this owner is refused from then on, and leaves nothing new. */
  #end(owner: StorageNamespace): void {
    this.#endSignIn();
    this.#forgetQuestion();
    this.#store
      .forgetOwner(owner)
      .catch((error: unknown) => console.error('Failed to clear away what a deleted account has left:', error));
  }

  #isAskedBy(owner: StorageNamespace): boolean {
    return this.#store.getSetting(ASKED_KEY) === owner;
  }

  #forgetQuestion(): void {
    this.#store.deleteSetting(ASKED_KEY);
  }
}

const toQuestion = (request: RemoteApiRequest): RemoteApiRequest => ({
  ...request,
  method: 'GET',
  url: '/api/user/preferences',
  body: { kind: 'empty' },
});

/** What the service has said, or would have. */
const createConfirmation = ({ url }: RemoteApiRequest): RemoteApiResponse => ({
  ok: true,
  status: 200,
  statusText: 'OK',
  url,
  headers: { 'content-type': 'application/json' },
  data: new TextEncoder().encode('{"success":true}'),
});
