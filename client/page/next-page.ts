// Passes values from one document of a window to the next. Each is read once, or discarded with the window.

export type NextPageKey = 'unsaved-work' | 'agent-image' | 'sign-out';

const toKey = (name: NextPageKey) => `glimbra:next-page:${name}`;

export function saveForNextPage(name: NextPageKey, value: unknown): void {
  sessionStorage.setItem(toKey(name), JSON.stringify(value));
}

export const isSavedForNextPage = (name: NextPageKey): boolean => sessionStorage.getItem(toKey(name)) !== null;

/** Returns null when there is no value. */
export function takeFromPreviousPage(name: NextPageKey): unknown {
  const text = sessionStorage.getItem(toKey(name));
  sessionStorage.removeItem(toKey(name));
  try {
    return text === null ? null : JSON.parse(text);
  } catch {
    return null;
  }
}
