import { useCallback, useState } from 'react';
import type { AuthError, AuthResult } from '@/client/account/auth-request';
import { areCookiesEnabled } from '@/client/account/cookies';
import { useStableCallback } from '@/components/ui';
import { useLanguage, useSessionTexts } from '@/i18n';
import { toast } from '@/stores/toast';
import { useFailureText } from '../settings/use-failure-text';
import { useBotCheck } from './use-bot-check';

/** The service has refused the request, with the reason as the message. */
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

/** Whether the request may have succeeded with its response lost. A gateway's own errors have no message. */
export const isResponseLost = (failure: unknown): boolean =>
  !(failure instanceof AuthRefusal) || (failure.status >= 500 && failure.message === '');

interface Attempt {
  /** The prefix of errors in the log. */
  readonly log: string;
  /** The message for the user when the error has none of its own. */
  readonly failure: string;
  /** False for requests that don't sign the user in. */
  readonly needsCookies?: boolean;
}

/**
 * Runs the requests of the dialog. Errors are shown in the dialog, or in a toast if it has been closed in the meantime.
 */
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
    // Without cookies, the service would sign the user in, but the page would never get the session.
    if (needsCookies && !areCookiesEnabled()) return showError(cookiesNeeded);
    setError(null);
    setLoading(true);
    try {
      await work();
    } catch (reason) {
      if (!(reason instanceof AuthRefusal)) console.error(`${log}:`, reason);
      showError(describeFailure(reason, failure));
      botCheck.renew(); // The failed request has used up the token.
    } finally {
      setLoading(false);
    }
  };
  return { isLoading, error, showError, clearError, botCheck, attempt };
}

export type AuthAttempt = ReturnType<typeof useAuthAttempt>;
