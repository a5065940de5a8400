// Deletes the user's account. If the service's response gets lost, the next request shows whether the account is gone.
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { DesktopStore } from '../store/desktop-store';
import { parseResponseData } from './service-response';

/** Stores the owner whose account is to be deleted: the host may quit before the service responds. */
const PENDING_KEY = 'account_deletion_asked';

export const isAccountDeletion = ({ method, url }: RemoteApiRequest): boolean =>
  method === 'DELETE' && /^\/api\/user\/delete(\?|$)/.test(url);

export class AccountDeletion {
  readonly #store: DesktopStore;
  /** Signs the user out, but keeps the owner's records. */
  readonly #endSignIn: () => void;
  #isRunning = false;

  constructor(store: DesktopStore, endSignIn: () => void) {
    this.#store = store;
    this.#endSignIn = endSignIn;
  }

  async run(
    request: RemoteApiRequest,
    send: (request: RemoteApiRequest) => Promise<RemoteApiResponse>,
  ): Promise<RemoteApiResponse> {
    const owner = this.#store.getActiveNamespace();
    this.#store.setSetting(PENDING_KEY, owner);
    this.#isRunning = true;
    try {
      const result = await send(request).catch((error: unknown) => ({ status: 0, error }));
      // If the account is gone, the service refuses this request, and `handleRefusal` signs the user out.
      const accountCheck =
        result.status > 0 && result.status < 500 ? null : await send(toAccountCheck(request)).catch(() => null);
      if (!this.#isPendingFor(owner)) return createConfirmation(request);
      if ('error' in result) {
        if (accountCheck?.ok) this.#clearPending();
        throw result.error;
      }
      if (result.ok && !parseResponseData(result).error) this.#end(owner);
      else if (!accountCheck || accountCheck.ok) this.#clearPending();
      return result;
    } finally {
      this.#isRunning = false;
    }
  }

  /** Completes a pending deletion if the refusal shows that the account is gone, and returns whether it has. */
  handleRefusal(refusal: string): boolean {
    const owner = this.#store.getActiveNamespace();
    if (!/user no longer exists/i.test(refusal) || !this.#isPendingFor(owner)) return false;
    this.#end(owner);
    return true;
  }

  /** Called when the service has accepted the account, so an earlier deletion has failed. */
  confirmAccountExists(): void {
    if (!this.#isRunning) this.#clearPending();
  }

  /** Signs out first, so that requests in progress for this owner are refused and store nothing new. */
  #end(owner: StorageNamespace): void {
    this.#endSignIn();
    this.#clearPending();
    this.#store
      .forgetOwner(owner)
      .catch((error: unknown) => console.error('Failed to delete the local data of a deleted account:', error));
  }

  #isPendingFor(owner: StorageNamespace): boolean {
    return this.#store.getSetting(PENDING_KEY) === owner;
  }

  #clearPending(): void {
    this.#store.deleteSetting(PENDING_KEY);
  }
}

const toAccountCheck = (request: RemoteApiRequest): RemoteApiRequest => ({
  ...request,
  method: 'GET',
  url: '/api/user/preferences',
  body: { kind: 'empty' },
});

/** Replaces the service's confirmation, which may have got lost. */
const createConfirmation = ({ url }: RemoteApiRequest): RemoteApiResponse => ({
  ok: true,
  status: 200,
  statusText: 'OK',
  url,
  headers: { 'content-type': 'application/json' },
  data: new TextEncoder().encode('{"success":true}'),
});
