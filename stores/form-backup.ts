/**
 * Keeps the content of the desktop editor's forms when their user is signed out, for example because the session has
 * expired. The sign-in screen then replaces the editor, and the forms are restored after the same user's next sign-in.
 * The content is kept only in this page's memory, and dropped when another user continues.
 */
import { useEffect, useRef } from 'react';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { getSessionUserId, useSessionUserId } from './session';

interface SavedForm<Work> {
  readonly userId: string;
  readonly work: Work;
}

/** Holds the content of one form. */
export class FormBackup<Work> {
  static readonly #all = new Set<FormBackup<unknown>>();
  #saved: SavedForm<Work> | null = null;

  constructor() {
    FormBackup.#all.add(this);
  }

  static dropAll(): void {
    for (const backup of FormBackup.#all) backup.drop();
  }

  /** Does nothing in an ordinary browser, where the forms stay open. */
  save(userId: string, work: Work): void {
    if (isDesktopRuntime()) this.#saved = { userId, work };
  }

  /** Null unless the content was saved for the signed-in user. */
  find(): Work | null {
    return this.#saved && this.#saved.userId === getSessionUserId() ? this.#saved.work : null;
  }

  drop(): void {
    this.#saved = null;
  }
}

/**
 * Keeps a form's content when the form closes because its user is signed out. `capture` returns null when there is
 * nothing to keep. The form must take earlier content from `backup.find()` at its first render because this hook drops
 * it.
 */
export function useFormBackup<Work>(backup: FormBackup<Work>, capture: () => Work | null): void {
  const userId = useSessionUserId();
  const owner = useRef(userId);
  const latestCapture = useRef(capture);
  useEffect(() => {
    latestCapture.current = capture;
    owner.current = userId ?? owner.current;
  });
  useEffect(() => {
    backup.drop();
    return () => {
      const work = owner.current && !getSessionUserId() ? latestCapture.current() : null;
      if (owner.current && work !== null) backup.save(owner.current, work);
    };
  }, [backup]);
}
