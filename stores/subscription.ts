import { create } from 'zustand';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { errorMessage } from '@/desktop/shared/data';
import { isRecord } from '@/lib/utils/records';
import { getSessionUserId, onSessionUserLeave } from './session';
import { createUserRequest } from './user-request';

/** The service's record, which may contain more fields than these. */
export interface SubscriptionRecord {
  /** 0, 100, 200 or 300. */
  readonly tier: number;
  /** "active" for a current subscription. */
  readonly status: string;
}

interface SubscriptionState {
  readonly subscription: SubscriptionRecord | null;
  readonly isLoading: boolean;
  readonly error: string | null;
  /** The user to whom `subscription` belongs. */
  readonly lastFetchedUserId: string | null;
  /** Milliseconds since 1970. */
  readonly lastUpdated: number | null;
  readonly isHydratedFromSSR: boolean;
}

interface SubscriptionActions {
  /** Requests the subscription, by default for the signed-in user. Never rejects. */
  fetchSubscription: (userId?: string | null) => Promise<void>;
  /** Sets the subscription that came with the page, unless that user's was already fetched. */
  hydrateFromSSR: (subscription: SubscriptionRecord | null, userId: string | null) => void;
  clearSubscription: () => void;
  invalidate: () => void;
  reset: () => void;
}

const INITIAL_STATE: SubscriptionState = {
  subscription: null,
  isLoading: false,
  error: null,
  lastFetchedUserId: null,
  lastUpdated: null,
  isHydratedFromSSR: false,
};

const request = createUserRequest<SubscriptionState>();

export const useSubscriptionStore = create<SubscriptionState & SubscriptionActions>()((set, get) => ({
  ...INITIAL_STATE,
  fetchSubscription: (givenUserId) => {
    const userId = givenUserId ?? getSessionUserId();
    return request.run(
      userId,
      async () => {
        set({ isLoading: true, error: null });
        try {
          const response = await requestSubscription();
          const lastUpdated = Date.now();
          if (response.status === 401) {
            return { subscription: null, isLoading: false, lastFetchedUserId: null, lastUpdated };
          }
          return {
            subscription: readSubscription(await response.json()),
            isLoading: false,
            error: null,
            lastFetchedUserId: userId ?? get().lastFetchedUserId,
            lastUpdated,
            isHydratedFromSSR: false,
          };
        } catch (error) {
          console.error('Failed to fetch subscription:', error);
          return {
            subscription: null,
            isLoading: false,
            error: errorMessage(error, 'Failed to fetch subscription'),
          };
        }
      },
      set,
    );
  },
  hydrateFromSSR: (subscription, userId) => {
    const { lastFetchedUserId, lastUpdated } = get();
    if (lastFetchedUserId === userId && lastUpdated !== null) return;
    set({
      subscription,
      isLoading: false,
      error: null,
      lastFetchedUserId: userId,
      lastUpdated: Date.now(),
      isHydratedFromSSR: true,
    });
  },
  clearSubscription: () => set({ subscription: null, lastFetchedUserId: null, error: null, isHydratedFromSSR: false }),
  invalidate: () => set({ lastUpdated: null }),
  reset: () => {
    request.reset();
    set(INITIAL_STATE);
  },
}));

onSessionUserLeave(() => useSubscriptionStore.getState().reset());

async function requestSubscription(): Promise<Response> {
  const response = await universalFetch('/api/subscription', {
    cache: 'no-store',
    headers: { 'Cache-Control': 'no-store' },
  });
  if (!response.ok && response.status !== 401) {
    throw new Error(`Failed to fetch subscription: ${response.statusText}`);
  }
  return response;
}

function readSubscription(body: unknown): SubscriptionRecord | null {
  const record = isRecord(body) ? body.subscription : null;
  if (!isRecord(record)) return null;
  const { tier, status } = record;
  if (typeof tier !== 'number' || typeof status !== 'string') {
    throw new Error('The subscription has no tier or no status');
  }
  return { ...record, tier, status };
}
