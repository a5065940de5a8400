/** How every place with a sign-in button tells of its outcome. */
import { toast } from '@/stores/toast';

/** What the host says when it gets no answer at all. */
const NO_CONNECTION = 'fetch failed';

export function showSignedInToast(): void {
  toast({
    title: 'Signed in',
    description: 'Glimbra App is connected to your account.',
    variant: 'success',
  });
}

/** Says nothing when the user has canceled. */
export function showSignInFailure(message: string): void {
  if (message.toLowerCase().includes('canceled')) return;
  toast({
    title: 'Sign in failed',
    description:
      message === NO_CONNECTION
        ? 'The Glimbra service can’t be reached. Everything on this device works without it.'
        : message,
    variant: 'destructive',
  });
}
