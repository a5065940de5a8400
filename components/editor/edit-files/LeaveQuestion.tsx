import { useEffect, useState } from 'react';
import { UnsavedWorkDialog } from '@/components/frame';
import { useMountOnFirstOpen } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { LeaveAnswer } from '@/desktop/shared/leaving';
import { getUnsavedWorks } from '@/stores/unsaved-work';
import { useUnsavedChanges } from './use-unsaved-changes';

type Settle = (answer: LeaveAnswer) => void;

/**
 * Answers the host, which asks before it ends or closes the window: whatever the way out, it is this question. Stays
 * when the editor makes way for the sign-in, as the work does.
 */
export function LeaveQuestion() {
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
  /** Who cancels the file dialog, or can't save, hasn't lost anything yet. */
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
