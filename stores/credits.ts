import { create } from 'zustand';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { errorMessage } from '@/desktop/shared/data';
import { isRecord } from '@/lib/utils/records';
import { getSessionUserId, onSessionUserLeave } from './session';
import { createUserRequest } from './user-request';

interface CreditsState {
  /** In hundredths of a credit. Null until it is known, and for guests. */
  readonly balance: number | null;
  /** Set only while a request is in flight and no earlier balance can be shown. */
  readonly isLoading: boolean;
  /** Milliseconds since 1970. */
  readonly lastUpdated: number | null;
  readonly error: string | null;
}

interface CreditsActions {
  setBalance: (balance: number | null) => void;
  adjustBalance: (delta: number) => void;
  setIsLoading: (isLoading: boolean) => void;
  setError: (error: string | null) => void;
  /** Requests the balance, by default for the signed-in user. Never rejects, and retries after a failure. */
  fetchBalance: (userId?: string | null) => Promise<void>;
  /** Marks the balance as stale, but keeps it. */
  invalidate: () => void;
  reset: () => void;
}

const INITIAL_STATE: CreditsState = { balance: null, isLoading: false, lastUpdated: null, error: null };

const request = createUserRequest<CreditsState>();

export const useCreditsStore = create<CreditsState & CreditsActions>()((set, get) => ({
  ...INITIAL_STATE,
  setBalance: (balance) => set(toLoadedState(balance)),
  adjustBalance: (delta) =>
    set(({ balance }) => ({ balance: balance === null ? null : balance + delta, lastUpdated: Date.now() })),
  setIsLoading: (isLoading) => set({ isLoading }),
  setError: (error) => set({ error, isLoading: false }),
  fetchBalance: (userId) =>
    request.run(
      userId ?? getSessionUserId(),
      async () => {
        const wasKnown = get().balance !== null;
        if (!wasKnown) set({ isLoading: true, error: null });
        try {
          const balance = await loadNewestBalance(() => get().lastUpdated);
          stopRetrying();
          return toLoadedState(balance);
        } catch (error) {
          retryLater(() => {
            if (getSessionUserId()) void get().fetchBalance();
          });
          return { isLoading: false, error: wasKnown ? null : errorMessage(error, 'Failed to fetch credits') };
        }
      },
      set,
    ),
  invalidate: () => set({ lastUpdated: null }),
  reset: () => {
    request.reset();
    stopRetrying();
    set(INITIAL_STATE);
  },
}));

onSessionUserLeave(() => useCreditsStore.getState().reset());

/** The last delay applies to all further retries. */
const RETRY_DELAYS_MS = [3000, 15_000, 60_000, 300_000];
let retryTimer: ReturnType<typeof setTimeout> | undefined;
let failures = 0;

function retryLater(retry: () => void): void {
  clearTimeout(retryTimer);
  retryTimer = setTimeout(retry, RETRY_DELAYS_MS[Math.min(failures, RETRY_DELAYS_MS.length - 1)]);
  failures += 1;
}

function stopRetrying(): void {
  clearTimeout(retryTimer);
  failures = 0;
}

function toLoadedState(balance: number | null): CreditsState {
  return { balance, isLoading: false, lastUpdated: Date.now(), error: null };
}

/**
 * Repeats the request if the balance has changed in the meantime, because the response may lack the latest order or
 * purchase.
 */
async function loadNewestBalance(getLastUpdate: () => number | null): Promise<number | null> {
  const userId = getSessionUserId();
  const lastUpdate = getLastUpdate();
  const balance = await loadBalance();
  const isCurrent = getLastUpdate() === lastUpdate || getSessionUserId() !== userId;
  return isCurrent ? balance : loadNewestBalance(getLastUpdate);
}

async function loadBalance(): Promise<number | null> {
  const response = await universalFetch('/api/credits/balance', {
    cache: 'no-store',
    headers: { 'Cache-Control': 'no-store' },
  });
  if (response.status === 401) return null;
  const body: unknown = response.ok ? await response.json() : null;
  if (!isRecord(body) || typeof body.credits !== 'number') throw new Error('Failed to fetch credits balance');
  return body.credits;
}
