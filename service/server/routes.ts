// The table of what the service answers. An area's file lists its rows with the functions below.
import type { Call, SignedInCall } from './call';

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

interface RouteBase {
  readonly method: Method;
  readonly path: string;
  readonly pattern: RegExp;
}

export interface OpenRoute extends RouteBase {
  readonly isOpen: true;
  readonly answer: (call: Call) => unknown;
}

export interface AccountRoute extends RouteBase {
  readonly isOpen: false;
  /** Refused to versions of the application below the minimum. */
  readonly isPaid: boolean;
  readonly answer: (call: SignedInCall) => unknown;
}

export type Route = OpenRoute | AccountRoute;

/** `:name` in a path stands for one part of it, `*name` for all that follows. */
function toPattern(path: string): RegExp {
  const source = path
    .replace(/[.]/g, '\\.')
    .replace(/:(\w+)/g, '(?<$1>[^/]+)')
    .replace(/\*(\w+)/g, '(?<$1>.+)');
  return new RegExp(`^${source}$`);
}

/** Guests may ask. */
export const open = (method: Method, path: string, answer: OpenRoute['answer']): Route => ({
  method,
  path,
  pattern: toPattern(path),
  isOpen: true,
  answer,
});

export const signedIn = (method: Method, path: string, answer: AccountRoute['answer']): Route => ({
  method,
  path,
  pattern: toPattern(path),
  isOpen: false,
  isPaid: false,
  answer,
});

export const paid = (path: string, answer: AccountRoute['answer']): Route => ({
  method: 'POST',
  path,
  pattern: toPattern(path),
  isOpen: false,
  isPaid: true,
  answer,
});

export interface FoundRoute {
  readonly route: Route;
  readonly places: Readonly<Record<string, string>>;
}

export function findRoute(routes: readonly Route[], method: string, path: string): FoundRoute | null {
  for (const route of routes) {
    const match = route.method === method ? route.pattern.exec(path) : null;
    if (match) return { route, places: { ...match.groups } };
  }
  return null;
}
