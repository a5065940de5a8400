/** What the shells mount to keep the page's stores filled. None of them shows anything. */
import { useEffect, useRef, useState } from 'react';
import { URL_PARAM_KEYS } from '@/client/account/url-params';
import { useIsSessionLoading, useSessionUserId } from '@/stores/session';
import { useSubscriptionStore } from '@/stores/subscription';
import './credits/popup-payment'; // its messages may come before any dialog is opened
import { CreditsSuccessDialog } from './on-demand';

/** Follows the signed-in user's plan. */
export function SubscriptionLoader() {
  const userId = useSessionUserId();
  const isSessionLoading = useIsSessionLoading();
  const lastFetchedUserId = useSubscriptionStore((state) => state.lastFetchedUserId);
  const hasActed = useRef(false);

  useEffect(() => {
    if (isSessionLoading) return;
    const { fetchSubscription, clearSubscription } = useSubscriptionStore.getState();
    const isKnown = hasActed.current && lastFetchedUserId === userId;
    hasActed.current = true;
    if (!userId) clearSubscription();
    else if (!isKnown) fetchSubscription(userId);
  }, [userId, isSessionLoading, lastFetchedUserId]);

  // It may have been bought in the browser meanwhile.
  useEffect(() => {
    if (!userId) return;
    const refresh = () => {
      if (document.visibilityState === 'visible') useSubscriptionStore.getState().fetchSubscription(userId);
    };
    document.addEventListener('visibilitychange', refresh);
    window.addEventListener('focus', refresh);
    return () => {
      document.removeEventListener('visibilitychange', refresh);
      window.removeEventListener('focus', refresh);
    };
  }, [userId]);

  return null;
}

/** A place for further stores that both shells need filled. */
export function ShellStoreLoader() {
  return null;
}

/** Tells how a purchase went when the page's address names one. The dialog stays, closed, after its first opening. */
export function CreditsSuccessDialogMount() {
  const [isNeeded, setNeeded] = useState(hasPurchase);
  useEffect(() => {
    if (isNeeded) return;
    const look = () => setNeeded(hasPurchase());
    look();
    window.addEventListener('popstate', look);
    return () => window.removeEventListener('popstate', look);
  }, [isNeeded]);
  return isNeeded && <CreditsSuccessDialog />;
}

const hasPurchase = () => new URLSearchParams(location.search).get(URL_PARAM_KEYS.CREDITS_SUCCESS) === 'true';
