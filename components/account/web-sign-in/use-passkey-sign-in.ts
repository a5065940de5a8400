import { useEffect, useRef, useState } from 'react';
import { authClient } from '@/client/account/auth-client';
import { isAuthCancellation } from './auth-errors';
import { type AuthAttempt, requireSuccess } from './use-auth-attempt';

interface PasskeySignInOptions {
  readonly isOpen: boolean;
  readonly attempt: AuthAttempt['attempt'];
  readonly onSuccess: () => Promise<void>;
  readonly onCancel?: () => void;
  /** Replaces the sign-in by passkey. */
  readonly override?: () => Promise<void> | void;
}

export function usePasskeySignIn({ isOpen, attempt, onSuccess, onCancel, override }: PasskeySignInOptions) {
  const [isWaiting, setWaiting] = useState(false);
  const running = useRef<AbortController | null>(null);
  // Closing the dialog also closes the browser's passkey prompt.
  useEffect(() => {
    if (isOpen) return () => running.current?.abort();
  }, [isOpen]);

  const signIn = async () => {
    const controller = new AbortController();
    running.current = controller;
    const signInWithPasskey = async () => {
      if (override) return override();
      requireSuccess(await authClient.signIn.passkey({ signal: controller.signal }));
      await onSuccess();
    };
    setWaiting(true);
    await attempt({ log: 'Passkey sign in error', failure: 'Failed to sign in with passkey' }, () =>
      signInWithPasskey().catch((error) => {
        if (!isAuthCancellation(error)) throw error;
        onCancel?.();
      }),
    );
    setWaiting(false);
  };
  return { isWaiting, signIn };
}
