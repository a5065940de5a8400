import { useEffect, useState } from 'react';
import { UnsavedWorkDialog } from '@/components/frame';
import { useMountOnFirstOpen } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { LeaveAnswer } from '@/desktop/shared/leaving';
import { getUnsavedWorks } from '@/stores/unsaved-work';
import { useUnsavedChanges } from './use-unsaved-changes';

type Settle = (answer: LeaveAnswer) => void;

/**
 * Asks about unsaved work before the host quits or closes the window, whatever the reason. Stays mounted when the
 * sign-in screen replaces the editor, because the unsaved work remains then, too.
 */
export function LeaveConfirmation() {
  useUnsavedChanges();
  const [question, setQuestion] = useState<{ readonly settle: Settle } | null>(null);
  const isMounted = useMountOnFirstOpen(question !== null);

  useEffect(
    () =>
      getDesktopBridge()?.app.onLeaveRequest(() => {
        if (getUnsavedWorks().length === 0) return 'leave';
        return new Promise((settle) => setQuestion({ settle }));
      }),
    [],
  );

  const answer: Settle = (choice) => {
    setQuestion(null);
    question?.settle(choice);
  };
  /** When saving fails or is cancelled, the window stays open, so that nothing is lost. */
  const save = async () => {
    for (const work of getUnsavedWorks()) {
      if (!(await work.save())) return answer('stay');
    }
    answer('leave');
  };
  return (
    isMounted && (
      <UnsavedWorkDialog
        open={question !== null}
        onSave={save}
        onDiscard={() => answer('leave')}
        onCancel={() => answer('stay')}
      />
    )
  );
}
