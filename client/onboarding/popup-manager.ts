/** Decides which first-run dialog is due: one per session, and only until the user has finished its version. */
import { isRecord } from '@/lib/utils/records';

export interface PopupRule {
  /** Raise the version to show the dialog again to users who have finished it. */
  readonly version: number;
  /** The dialog with the highest priority is shown first. */
  readonly priority: number;
  readonly condition: 'guest-only' | 'logged-in-only' | 'always';
  /** Whether the dialog is due again after a sign-out, for the next user of this device. */
  readonly clearOnLogout: boolean;
}

export interface PopupContext {
  readonly isLoggedIn: boolean;
}

interface PopupState {
  /** The rule's version when the user finished the dialog. */
  readonly seenVersion: number;
  /** Milliseconds since 1970. */
  readonly completedAt?: number;
}

const RECORD_KEY = 'glimbra-popup-states';
const SESSION_KEY = 'glimbra-session-popup-shown';
const SCHEMA_VERSION = 1;

const POPUPS = {
  welcome: { version: 1, priority: 100, condition: 'guest-only', clearOnLogout: false },
} as const satisfies Readonly<Record<string, PopupRule>>;

export const { shouldShowPopup, markPopupSeen, clearPopupStatesOnLogout } = createPopupManager(POPUPS);

export function createPopupManager<Name extends string>(rules: Readonly<Record<Name, PopupRule>>) {
  const table = Object.entries<PopupRule>(rules);
  return {
    /** Whether this dialog is due. Without a context, the conditions of the rules are ignored. */
    shouldShowPopup(name: Name, context?: PopupContext): boolean {
      if (wasShownInSession()) return false;
      const states = readStates();
      const due = table
        .filter(([popup, { version }]) => (states.get(popup)?.seenVersion ?? Number.NEGATIVE_INFINITY) < version)
        .toSorted(([, a], [, b]) => b.priority - a.priority)
        .find(([, { condition }]) => !context || isMet(condition, context));
      return due?.[0] === name;
    },

    markPopupSeen(name: Name): void {
      const seen: PopupState = { seenVersion: rules[name].version, completedAt: Date.now() };
      try {
        writeStates(readStates().set(name, seen));
      } catch (error) {
        console.warn('[PopupManager] Failed to save popup state to localStorage', error);
      }
      try {
        sessionStorage.setItem(SESSION_KEY, 'true');
      } catch {
        // At worst another dialog shows in this session.
      }
    },

    clearPopupStatesOnLogout(): void {
      try {
        const states = readStates();
        const forgotten = table.filter(([name, { clearOnLogout }]) => clearOnLogout && states.delete(name));
        if (forgotten.length > 0) writeStates(states);
        sessionStorage.removeItem(SESSION_KEY);
      } catch (error) {
        console.warn('[PopupManager] Failed to clear popup states on logout', error);
      }
    },
  };
}

function isMet(condition: PopupRule['condition'], { isLoggedIn }: PopupContext): boolean {
  if (condition === 'guest-only') return !isLoggedIn;
  if (condition === 'logged-in-only') return isLoggedIn;
  return true;
}

function wasShownInSession(): boolean {
  try {
    return sessionStorage.getItem(SESSION_KEY) === 'true';
  } catch {
    return false;
  }
}

function readStates(): Map<string, PopupState> {
  try {
    const record: unknown = JSON.parse(localStorage.getItem(RECORD_KEY) ?? 'null');
    if (isRecord(record) && record.schemaVersion === SCHEMA_VERSION && isRecord(record.popups)) {
      return new Map(
        Object.entries(record.popups).filter((entry): entry is [string, PopupState] => isPopupState(entry[1])),
      );
    }
  } catch {
    // Unreadable states count as none.
  }
  return new Map();
}

const isPopupState = (value: unknown): value is PopupState => isRecord(value) && typeof value.seenVersion === 'number';

function writeStates(states: ReadonlyMap<string, PopupState>): void {
  localStorage.setItem(
    RECORD_KEY,
    JSON.stringify({ schemaVersion: SCHEMA_VERSION, popups: Object.fromEntries(states) }),
  );
}
