/** What the shells mount to keep the page's stores filled. None of them shows anything. */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { URL_PARAM_KEYS } from '@/client/account/url-params';
import { useCreditsStore } from '@/stores/credits';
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

  useReturn(userId, (id) => void useSubscriptionStore.getState().fetchSubscription(id));
  return null;
}

/** Follows the signed-in user's credits. */
export function ShellStoreLoader() {
  useReturn(useSessionUserId(), (id) => void useCreditsStore.getState().fetchBalance(id));
  return null;
}

/** Something may have been bought in the browser meanwhile. */
function useReturn(userId: string | null, refresh: (userId: string) => void): void {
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
