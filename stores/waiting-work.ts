/**
 * What the forms of the desktop's editor hold when their user has gone, perhaps because the sign-in ran out: the editor
 * makes way for the way in, and its forms go on after the same user's next sign-in. It lies in this page's memory, and
 * whoever else comes has it dropped.
 */
import { useEffect, useRef } from 'react';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { getSessionUserId, useSessionUserId } from './session';

interface Waiting<Work> {
  readonly userId: string;
  readonly work: Work;
}

/** Where the work of one form waits. */
export class WaitingPlace<Work> {
  static readonly #all = new Set<WaitingPlace<unknown>>();
  #waiting: Waiting<Work> | null = null;

  constructor() {
    WaitingPlace.#all.add(this);
  }

  static dropAll(): void {
    for (const place of WaitingPlace.#all) place.drop();
  }

  /** In an ordinary browser the forms themselves wait. */
  leave(userId: string, work: Work): void {
    if (isDesktopRuntime()) this.#waiting = { userId, work };
  }

  /** Null for everybody but the one who has left it. */
  find(): Work | null {
    return this.#waiting && this.#waiting.userId === getSessionUserId() ? this.#waiting.work : null;
  }

  drop(): void {
    this.#waiting = null;
  }
}

/** For a form that begins with what it finds there: has it wait when it goes with its user. Null: there is nothing. */
export function useWaitingWork<Work>(place: WaitingPlace<Work>, capture: () => Work | null): void {
  const userId = useSessionUserId();
  const owner = useRef(userId);
  const latestCapture = useRef(capture);
  useEffect(() => {
    latestCapture.current = capture;
    owner.current = userId ?? owner.current;
  });
  useEffect(() => {
    place.drop();
    return () => {
      const work = owner.current && !getSessionUserId() ? latestCapture.current() : null;
      if (owner.current && work !== null) place.leave(owner.current, work);
    };
  }, [place]);
}
