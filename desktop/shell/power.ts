import type { Unsubscribe } from './types';

export interface PowerListeners {
  /** The system woke up. */
  readonly onResume: () => void;
  /** The user logs off or the system shuts down. */
  readonly onSessionEnd: () => void;
}

export function watchPower(_listeners: PowerListeners): Unsubscribe {
  return () => {};
}
