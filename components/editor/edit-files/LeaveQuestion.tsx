import { useEffect, useState } from 'react';
import { UnsavedWorkDialog } from '@/components/frame';
import { useMountOnFirstOpen } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { LeaveAnswer } from '@/desktop/shared/leaving';
import { useEditorStore } from '@/stores/editor';
import { useEditFiles } from './use-edit-files';
import { holdsUnsavedWork, useUnsavedChanges } from './use-unsaved-changes';

type Settle = (answer: LeaveAnswer) => void;

/**
 * Answers the host, which asks before it ends or closes the window: whatever the way out, it is this question. Stays
 * when the editor makes way for the sign-in, as the work does.
 */
export function LeaveQuestion() {
  useUnsavedChanges();
  const { saveEditFile } = useEditFiles();
  const [question, setQuestion] = useState<{ readonly settle: Settle } | null>(null);
  const isMounted = useMountOnFirstOpen(question !== null);

  useEffect(
    () =>
      getDesktopBridge()?.app.onLeaveRequest(() => {
        if (!holdsUnsavedWork(useEditorStore.getState())) return 'leave';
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
    await saveEditFile();
    answer(holdsUnsavedWork(useEditorStore.getState()) ? 'stay' : 'leave');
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
