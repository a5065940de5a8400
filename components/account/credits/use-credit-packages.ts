import { useEffect, useState } from 'react';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { type CreditPackage, parseCreditPackages } from '@/lib/billing/credit-packages';

export interface CreditPackages {
  readonly packages: readonly CreditPackage[];
  readonly isLoading: boolean;
  /** Null unless there are no packages to show because of this error. */
  readonly failure: unknown;
  readonly retry: () => void;
}

/** The packages on sale, loaded each time the dialog opens unless the caller provides them. */
export function useCreditPackages(isOpen: boolean, given: readonly CreditPackage[] | undefined): CreditPackages {
  const [packages, setPackages] = useState<readonly CreditPackage[]>([]);
  const [status, setStatus] = useState<'loading' | 'ready' | 'failed'>('loading');
  const [error, setError] = useState<unknown>(null);
  const [attempt, setAttempt] = useState(0);

  // `attempt` is a dependency so that `retry` loads again
  useEffect(() => {
    if (!isOpen || given) return;
    const controller = new AbortController();
    const { signal } = controller;
    setStatus('loading');
    universalFetch('/api/credits/packages', { signal })
      .then(async (response) => {
        if (!response.ok) throw new Error(`HTTP ${response.status}`);
        const found = parseCreditPackages(await response.json());
        if (signal.aborted) return;
        setPackages(found);
        setStatus('ready');
      })
      .catch((reason) => {
        if (signal.aborted) return;
        console.error('Failed to fetch credit packages:', reason);
        setError(reason);
        setStatus('failed');
      });
    return () => controller.abort();
  }, [isOpen, given, attempt]);

  return {
    packages: given ?? packages,
    isLoading: !given && status === 'loading' && packages.length === 0,
    failure: !given && status === 'failed' && packages.length === 0 ? error : null,
    retry: () => setAttempt((count) => count + 1),
  };
}
