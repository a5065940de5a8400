// The stores of the signed-in user, with delayed responses and changing users.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiResponse } from '@/desktop/shared/remote-api';
import { useCreditsStore } from './credits';
import { useSessionStore } from './session';
import { useSubscriptionStore } from './subscription';
import { sampleSession } from './testing/test-session';

/**
 * These are functions, not states: each call reads the current state. A state kept in a variable
 * would go stale after the next change.
 */
const session = useSessionStore.getState;
const credits = useCreditsStore.getState;
const plan = useSubscriptionStore.getState;

const signIn = (userId: string | null) => session().setSession(userId === null ? null : sampleSession(userId));

/** A service whose requests stay pending until the test calls `respond`. */
function installService() {
  // Unanswered requests, oldest first. `respond` answers from the front, so tests must respond in
  // the order in which the requests were made.
  const pending: PromiseWithResolvers<RemoteApiResponse>[] = [];
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': () => {
      const request = Promise.withResolvers<RemoteApiResponse>();
      pending.push(request);
      return request.promise;
    },
  });
  return {
    // Includes the requests that were already answered, so its length is the total so far.
    requests: () => host.calls('api.request').map(([{ url }]) => url),
    async respond(...response: Parameters<typeof sampleResponse>) {
      // A store may send its request only some time after the call, so this waits for one instead
      // of finding the list empty.
      await vi.waitFor(() => expect(pending).not.toEqual([]));
      pending.shift()?.resolve(sampleResponse(...response));
    },
  };
}

// The stores are shared by all tests of the file, so what one test leaves behind would reach the
// next.
beforeEach(() => {
  session().reset();
  credits().reset();
  plan().reset();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a session of the same user changes nothing, whatever its token', () => {
  const changes = vi.fn();
  const stop = useSessionStore.subscribe(changes);
  // There was no session before, so setting null is no change.
  session().setSession(null);
  expect(changes).not.toHaveBeenCalled();
  session().setSession(sampleSession('ada', {}, 'first'));
  // Only the token differs, so subscribers aren't told and the first token stays.
  session().setSession(sampleSession('ada', {}, 'second'));
  expect(changes).toHaveBeenCalledOnce();
  expect(session().session?.session.token).toBe('first');
  // A changed name does count as a change, even though the user id is the same.
  session().setSession(sampleSession('ada', { name: 'Ada L.' }));
  expect(changes).toHaveBeenCalledTimes(2);
  stop();

  session().setInitialized();
  session().clearSession();
  expect(session()).toMatchObject({ session: null, hasInitialized: true, isPending: false });
});

test('concurrent callers share one request for the same user', async () => {
  const service = installService();
  signIn('ada');
  // Once without a user and once with the id of the signed-in one: both mean the same user and
  // must lead to a single request.
  const both = [credits().fetchBalance(), credits().fetchBalance('ada')];
  expect(credits().isLoading).toBe(true);
  await service.respond({ credits: 1250 });
  await Promise.all(both);
  expect(service.requests()).toEqual(['/api/credits/balance']);
  expect(credits()).toMatchObject({ balance: 1250, isLoading: false, error: null });
});

test('a response that is older than an order or a purchase is discarded', async () => {
  const service = installService();
  signIn('ada');
  const request = credits().fetchBalance();
  // The request must be under way before the balance is set, or its response would not be the
  // older of the two.
  await vi.waitFor(() => expect(service.requests()).toHaveLength(1));
  credits().setBalance(800); // from the response to an order
  // The 1250 predates the order, so the store drops it and asks again without another call from
  // the test. That makes the second request.
  await service.respond({ credits: 1250 });
  await vi.waitFor(() => expect(service.requests()).toHaveLength(2));
  credits().invalidate(); // after a purchase
  await service.respond({ credits: 800 });
  // The second response was outdated by `invalidate`, so a third request follows. Only its answer
  // is kept, and the promise from the first call covers all three rounds.
  await service.respond({ credits: 20_800 });
  await request;
  expect(credits().balance).toBe(20_800);
});

test('a failure keeps a known balance, and is reported only when no balance is known', async () => {
  const service = installService();
  signIn('ada');
  const first = credits().fetchBalance();
  await service.respond('', 500);
  await first;
  expect(credits()).toMatchObject({ balance: null, isLoading: false, error: 'Failed to fetch credits balance' });
  // From here on a balance is known, so the same failure must leave both 1250 and the empty error
  // untouched.
  credits().setBalance(1250);
  const second = credits().fetchBalance();
  await service.respond('', 500);
  await second;
  expect(credits()).toMatchObject({ balance: 1250, isLoading: false, error: null });
});

test('the balance is requested again after a failure', async () => {
  // Only these two are faked, so that the test controls the store's retry delay while promises and
  // dates work as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const service = installService();
  signIn('ada');
  const first = credits().fetchBalance();
  await service.respond('', 500);
  await first;
  vi.advanceTimersByTime(3000);
  await service.respond({ credits: 1250 });
  await vi.waitFor(() => expect(credits()).toMatchObject({ balance: 1250, error: null }));
  // Ten more minutes bring no third request: a success ends the retries.
  vi.advanceTimersByTime(600_000);
  expect(service.requests()).toHaveLength(2);
});

test('a failure without a message gets a default one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Rejects with a plain string instead of an `Error`, so there is no message to pass on.
  installFakeBridge({ 'app.getStatus': sampleStatus(), 'api.request': () => Promise.reject('odd') });
  await Promise.all([credits().fetchBalance(), plan().fetchSubscription()]);
  expect([credits().error, plan().error]).toEqual(['Failed to fetch credits', 'Failed to fetch subscription']);
});

// The values after the outcome are passed on to `respond`. The first response carries both credits
// and a subscription, so it can answer either request.
test.each<[outcome: string, ...response: Parameters<typeof sampleResponse>]>([
  ['a response', { credits: 7, subscription: { tier: 100, status: 'active' } }],
  ['a "not signed in" response', '', 401],
  ['a failure', '', 500],
])('%s for the previous user changes nothing for the new one', async (_, data, status) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const service = installService();
  signIn('ada');
  const late = [credits().fetchBalance(), plan().fetchSubscription()];
  // Both requests must belong to the first user, so they have to be sent before the second one
  // signs in.
  await vi.waitFor(() => expect(service.requests()).toHaveLength(2));
  signIn('grace');
  // Gives the new user values that differ from the late response, 900 against 7 and tier 300
  // against 100, so that a mix-up would show.
  credits().setBalance(900);
  plan().hydrateFromSSR({ tier: 300, status: 'active' }, 'grace');
  await service.respond(data, status);
  await service.respond(data, status);
  await Promise.all(late);
  expect(credits()).toMatchObject({ balance: 900, isLoading: false, error: null });
  expect(plan()).toMatchObject({ subscription: { tier: 300 }, isLoading: false, error: null });
});

test('balance and subscription are cleared when another user signs in', async () => {
  // No request is answered in this test, so the null values can come only from the change of user.
  installService();
  signIn('ada');
  credits().setBalance(900);
  plan().hydrateFromSSR({ tier: 300, status: 'active' }, 'ada');
  signIn('grace');
  expect([credits().balance, plan().subscription]).toEqual([null, null]);
});

test('a discarded response ends the loading state, unless a request for the new user is in flight', async () => {
  const service = installService();
  signIn('ada');
  const first = credits().fetchBalance();
  await vi.waitFor(() => expect(service.requests()).toHaveLength(1));
  signIn('grace');
  const second = credits().fetchBalance();
  await vi.waitFor(() => expect(service.requests()).toHaveLength(2));
  // Answers the first user's request, as it is the oldest. Its end must not clear the loading
  // state, because the second user's request is still pending.
  await service.respond({ credits: 1 });
  await first;
  expect(credits()).toMatchObject({ balance: null, isLoading: true });
  // Now no newer request follows, so the discarded response itself has to end the loading state.
  signIn(null);
  await service.respond({ credits: 2 });
  await second;
  expect(credits()).toMatchObject({ balance: null, isLoading: false });
});

test('a guest has no credits, subscription or error, and a failed request clears the subscription', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const service = installService();
  // Nobody is signed in, yet both stores send a request. A 401 is the expected answer for a guest,
  // so it must be neither an error nor logged.
  const asGuest = [credits().fetchBalance(), plan().fetchSubscription()];
  await service.respond('', 401);
  await service.respond('', 401);
  await Promise.all(asGuest);
  expect(credits()).toMatchObject({ balance: null, error: null });
  expect(plan()).toMatchObject({ subscription: null, error: null, lastFetchedUserId: null });
  expect(log).not.toHaveBeenCalled();

  signIn('ada');
  // Starts from a known subscription to show the difference from the balance: a failed request
  // keeps a known balance but clears the subscription.
  plan().hydrateFromSSR({ tier: 100, status: 'active' }, 'ada');
  const failing = plan().fetchSubscription();
  await service.respond('', 500);
  await failing;
  expect(plan()).toMatchObject({ subscription: null, error: 'Failed to fetch subscription: ' });
});
