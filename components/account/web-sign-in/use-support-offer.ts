import { useEffect, useState } from 'react';
import { isExpectedAuthError } from './auth-errors';

const DELAY_MS = 100_000;

/** Offers help to users who haven't signed in after a while, or who got an unexpected error. */
export function useSupportOffer(isOpen: boolean, error: string | null): boolean {
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    if (!isOpen) return;
    const timer = setTimeout(() => setDue(true), DELAY_MS);
    return () => clearTimeout(timer);
  }, [isOpen]);
  const isUnexpected = error !== null && !isExpectedAuthError(error);
  if (isUnexpected && !isDue) setDue(true);
  return isDue;
}
