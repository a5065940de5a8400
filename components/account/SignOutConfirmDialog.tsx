/*
 * Renders a warning dialog whose visibility the parent controls. It keeps no state and doesn't
 * sign anyone out itself: the destructive button calls `onConfirm`, and requests to open or close
 * go to `onOpenChange`.
 */
import { TriangleAlert } from 'lucide-react';
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/components/ui';
import { useLanguage } from '@/i18n';

export interface SignOutConfirmDialogProps {
  readonly open: boolean;
  /**
   * The parent has to store the value it gets here and pass it back as `open`, otherwise the
   * dialog doesn't follow the user's action.
   */
  readonly onOpenChange: (open: boolean) => void;
  /**
   * Called on a click on the destructive button. Cancelling doesn't reach it.
   */
  readonly onConfirm: () => void;
}

/** Asks for confirmation before a sign-out that would discard unsaved work in the editor. */
export function SignOutConfirmDialog({ open, onOpenChange, onConfirm }: SignOutConfirmDialogProps) {
  const { auth, common } = useLanguage().t;
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle className="flex items-center gap-2">
            <TriangleAlert className="size-4.5 text-warning" />
            {auth.signOutConfirm.title}
          </AlertDialogTitle>
          <AlertDialogDescription>{auth.signOutConfirm.description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{common.cancel}</AlertDialogCancel>
          <AlertDialogAction variant="destructive" onClick={onConfirm}>
            {auth.signOut}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
