import { useSubscriptionStore } from '@/stores/subscription';

export function useSubscription() {
  const { subscription, isLoading, error, fetchSubscription } = useSubscriptionStore();
  return { subscription, isLoading, error, refetch: fetchSubscription };
}
