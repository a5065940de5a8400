import { useCallback, useState } from 'react';
import type { AuthError, AuthResult } from '@/client/account/auth-request';
import { areCookiesKept } from '@/client/account/cookies';
import { useStableCallback } from '@/components/ui';
import { useLanguage, useSessionTexts } from '@/i18n';
import { toast } from '@/stores/toast';
import { useFailureText } from '../settings/use-failure-text';
import { useBotCheck } from './use-bot-check';

/** The service said no, and why. */
class AuthRefusal extends Error {
  readonly status: number;

  constructor({ message, status }: AuthError) {
    super(message);
    this.status = status;
  }
}

export function requireSuccess({ error }: AuthResult): void {
  if (error) throw new AuthRefusal(error);
}

/** The service may have done as asked. A gateway has no reason to give when it got no answer either. */
export const isAnswerLost = (failure: unknown): boolean =>
  !(failure instanceof AuthRefusal) || (failure.status >= 500 && failure.message === '');

interface Attempt {
  /** Stands before failures in the log. */
  readonly log: string;
  /** What the user is told when the failure says nothing itself. */
  readonly failure: string;
  /** False for what signs nobody in. */
  readonly needsCookies?: boolean;
}

/** Runs one request of the dialog at a time, and tells how it failed: when the dialog is closed by then, by a toast. */
export function useAuthAttempt(isOpen: boolean) {
  const { auth } = useLanguage().t;
  const { cookiesNeeded } = useSessionTexts();
  const describeFailure = useFailureText();
  const [isLoading, setLoading] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const showError = useStableCallback((message: string) => {
    if (isOpen) setError(message);
    else toast({ variant: 'destructive', title: auth.signIn, description: message });
  });
  const clearError = useCallback(() => setError(null), []);
  const botCheck = useBotCheck(showError);

  const attempt = async ({ log, failure, needsCookies = true }: Attempt, work: () => Promise<void>) => {
    // The service would let them in, and the page would never learn of it.
    if (needsCookies && !areCookiesKept()) return showError(cookiesNeeded);
    setError(null);
    setLoading(true);
    try {
      await work();
    } catch (reason) {
      if (!(reason instanceof AuthRefusal)) console.error(`${log}:`, reason);
      showError(describeFailure(reason, failure));
      botCheck.renew(); // The failed request has used it up.
    } finally {
      setLoading(false);
    }
  };
  return { isLoading, error, showError, clearError, botCheck, attempt };
}

export type AuthAttempt = ReturnType<typeof useAuthAttempt>;
