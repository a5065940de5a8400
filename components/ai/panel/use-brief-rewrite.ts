import { useLayoutEffect, useRef, useState } from 'react';
import { type RewriteRefusal, rewriteBrief } from '@/client/ai/rewrite-brief';
import { useLanguage } from '@/i18n';
import type { DesignBrief } from '@/lib/ai/design-brief';
import { describeServiceFailure } from '@/lib/utils/describe-error';

interface BriefRewriteOptions {
  readonly brief: DesignBrief;
  readonly userId: string | null | undefined;
  readonly onSignIn: () => void;
  readonly onChange: (description: string) => void;
  readonly refusalTexts: Readonly<Record<RewriteRefusal, string>>;
}

interface UndoRecord {
  readonly before: string;
  readonly after: string;
  readonly userId: string;
}

/** Runs one rewrite at a time. Changing the brief or the user cancels it because its response would be stale. */
export function useBriefRewrite({ brief, userId, onSignIn, onChange, refusalTexts }: BriefRewriteOptions) {
  const { errors: failureTexts } = useLanguage().t;
  const identity = JSON.stringify([userId, brief]);
  const request = useRef<AbortController>(null);
  const [isRunning, setIsRunning] = useState(false);
  const [error, setError] = useState<{ readonly identity: string; readonly message: string } | null>(null);
  const [undoRecord, setUndoRecord] = useState<UndoRecord | null>(null);

  const cancel = () => {
    request.current?.abort();
    request.current = null;
    setIsRunning(false);
  };

  // A layout effect runs early enough to keep a response that arrives just now from replacing newly typed text.
  useLayoutEffect(() => cancel, [identity]);

  const start = async () => {
    if (!userId) return onSignIn();
    if (request.current) return;
    const controller = new AbortController();
    request.current = controller;
    setIsRunning(true);
    setError(null);
    try {
      const outcome = await rewriteBrief(brief, controller.signal);
      if (controller.signal.aborted) return;
      if ('description' in outcome) {
        setUndoRecord({ before: brief.description, after: outcome.description, userId });
        onChange(outcome.description);
      } else if (outcome.refusal === 'signed-out') onSignIn();
      else setError({ identity, message: refusalTexts[outcome.refusal] });
    } catch (failure) {
      if (!controller.signal.aborted) setError({ identity, message: describeServiceFailure(failure, failureTexts) });
    } finally {
      if (request.current === controller) cancel();
    }
  };

  const canUndo = undoRecord?.userId === userId && undoRecord?.after === brief.description && !isRunning;
  const undo = () => {
    if (undoRecord) onChange(undoRecord.before);
    setUndoRecord(null);
  };

  return {
    isRunning,
    start,
    cancel,
    undo: canUndo ? undo : null,
    error: error?.identity === identity ? error.message : null,
  };
}
