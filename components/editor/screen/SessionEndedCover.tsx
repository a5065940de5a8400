import { useEffect } from 'react';
import { startBrowserSignIn } from '@/client/account/browser-sign-in';
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '@/components/ui';
import { useLanguage, useSessionTexts } from '@/i18n';
import { useSessionStore } from '@/stores/session';
import { useUiStore } from '@/stores/ui';

/**
 * Hides the open work once its session has run out, and keeps it for the same user. Whoever else comes next, a guest
 * too, finds none of it.
 */
export function SessionEndedCover() {
  const { auth } = useLanguage().t;
  const texts = useSessionTexts();
  const hasEnded = useSessionStore((state) => state.hasEnded);
  // Another tab may have signed the user in.
  useEffect(() => (hasEnded ? () => useUiStore.getState().closeDialog('auth') : undefined), [hasEnded]);

  return (
    <AlertDialog open={hasEnded}>
      <AlertDialogContent
        overlayClassName="z-(--z-over-dialog) bg-canvas backdrop-blur-none"
        className="z-(--z-over-dialog)"
        onEscapeKeyDown={(event) => event.preventDefault()}
      >
        <AlertDialogHeader>
          <AlertDialogTitle>{texts.ended}</AlertDialogTitle>
          <AlertDialogDescription className="text-pretty">{texts.endedHint}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <Button size="lg" onClick={() => useSessionStore.getState().setSession(null)}>
            {texts.continueAsGuest}
          </Button>
          <Button size="lg" variant="primary" onClick={() => void startBrowserSignIn()}>
            {auth.signIn}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
