// Passes values from one document of a window to the next. Each is read once, or discarded with the window.

export type LeftBehind = 'unsaved-work' | 'agent-image' | 'sign-out';

const toKey = (name: LeftBehind) => `glimbra:next-page:${name}`;

export function leaveForNextPage(name: LeftBehind, value: unknown): void {
  sessionStorage.setItem(toKey(name), JSON.stringify(value));
}

export const isLeftForNextPage = (name: LeftBehind): boolean => sessionStorage.getItem(toKey(name)) !== null;

/** Returns null when there is no value. */
export function takeFromFormerPage(name: LeftBehind): unknown {
  const text = sessionStorage.getItem(toKey(name));
  sessionStorage.removeItem(toKey(name));
  try {
    return text === null ? null : JSON.parse(text);
  } catch {
    return null;
  }
}
