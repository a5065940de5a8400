/** Toasts for the outcome of a sign-in, shared by all places with a sign-in button. */
import { isConnectionLoss } from '@/lib/utils/describe-error';
import { toast } from '@/stores/toast';

export function showSignedInToast(): void {
  toast({
    title: 'Signed in',
    description: 'Glimbra App is connected to your account.',
    variant: 'success',
  });
}

/** Shows nothing when the user has cancelled. */
export function showSignInFailure(message: string): void {
  if (message.toLowerCase().includes('canceled')) return;
  toast({
    title: 'Sign in failed',
    description: isConnectionLoss(message)
      ? 'The Glimbra service can’t be reached. Check your network and try again. Until then, you can work as a guest.'
      : message,
    variant: 'destructive',
  });
}
