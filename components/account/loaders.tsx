/** Components that the shells mount to keep the page's stores up to date, and to show the result of a purchase. */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { URL_PARAM_KEYS } from '@/client/account/url-params';
import { useCreditsStore } from '@/stores/credits';
import { useIsSessionLoading, useSessionUserId } from '@/stores/session';
import { useSubscriptionStore } from '@/stores/subscription';
import './credits/popup-payment'; // its messages may arrive before any dialog is opened
import { CreditsSuccessDialog } from './on-demand';

/** Keeps the signed-in user's plan up to date. */
export function SubscriptionLoader() {
  const userId = useSessionUserId();
  const isSessionLoading = useIsSessionLoading();
  const lastFetchedUserId = useSubscriptionStore((state) => state.lastFetchedUserId);
  const hasRun = useRef(false);

  useEffect(() => {
    if (isSessionLoading) return;
    const { fetchSubscription, clearSubscription } = useSubscriptionStore.getState();
    const isKnown = hasRun.current && lastFetchedUserId === userId;
    hasRun.current = true;
    if (!userId) clearSubscription();
    else if (!isKnown) fetchSubscription(userId);
  }, [userId, isSessionLoading, lastFetchedUserId]);

  useRefreshOnReturn(userId, (id) => void useSubscriptionStore.getState().fetchSubscription(id));
  return null;
}

/** Keeps the signed-in user's credit balance up to date. */
export function ShellStoreLoader() {
  useRefreshOnReturn(useSessionUserId(), (id) => void useCreditsStore.getState().fetchBalance(id));
  return null;
}

/** Refreshes when the user returns to the window, because something may have been bought in the browser. */
function useRefreshOnReturn(userId: string | null, refresh: (userId: string) => void): void {
  const handleReturn = useEffectEvent(() => {
    if (userId && document.visibilityState === 'visible') refresh(userId);
  });
  useEffect(() => {
    document.addEventListener('visibilitychange', handleReturn);
    window.addEventListener('focus', handleReturn);
    return () => {
      document.removeEventListener('visibilitychange', handleReturn);
      window.removeEventListener('focus', handleReturn);
    };
  }, []);
}

/** Shows the result of a purchase named in the page's URL. The dialog stays mounted after its first opening. */
export function CreditsSuccessDialogMount() {
  const [isNeeded, setNeeded] = useState(hasPurchase);
  useEffect(() => {
    if (isNeeded) return;
    const check = () => setNeeded(hasPurchase());
    check();
    window.addEventListener('popstate', check);
    return () => window.removeEventListener('popstate', check);
  }, [isNeeded]);
  return isNeeded && <CreditsSuccessDialog />;
}

const hasPurchase = () => new URLSearchParams(location.search).get(URL_PARAM_KEYS.CREDITS_SUCCESS) === 'true';
