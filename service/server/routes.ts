// Functions with which the files in `service/routes` define the service's routes.
import type { Call, SignedInCall } from './call';

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

interface RouteBase {
  readonly method: Method;
  readonly path: string;
  readonly pattern: RegExp;
}

export interface OpenRoute extends RouteBase {
  readonly isOpen: true;
  readonly handler: (call: Call) => unknown;
}

export interface AccountRoute extends RouteBase {
  readonly isOpen: false;
  /** Versions of the application below the minimum are refused. */
  readonly isPaid: boolean;
  readonly handler: (call: SignedInCall) => unknown;
}

export type Route = OpenRoute | AccountRoute;

/** In a path, `:name` matches one segment, and `*name` everything that follows. */
function toPattern(path: string): RegExp {
  const source = path
    .replace(/[.]/g, '\\.')
    .replace(/:(\w+)/g, '(?<$1>[^/]+)')
    .replace(/\*(\w+)/g, '(?<$1>.+)');
  return new RegExp(`^${source}$`);
}

/** A route that guests may also use. */
export const open = (method: Method, path: string, handler: OpenRoute['handler']): Route => ({
  method,
  path,
  pattern: toPattern(path),
  isOpen: true,
  handler,
});

export const signedIn = (method: Method, path: string, handler: AccountRoute['handler']): Route => ({
  method,
  path,
  pattern: toPattern(path),
  isOpen: false,
  isPaid: false,
  handler,
});

export const paid = (path: string, handler: AccountRoute['handler']): Route => ({
  method: 'POST',
  path,
  pattern: toPattern(path),
  isOpen: false,
  isPaid: true,
  handler,
});

export interface FoundRoute {
  readonly route: Route;
  readonly params: Readonly<Record<string, string>>;
}

export function findRoute(routes: readonly Route[], method: string, path: string): FoundRoute | null {
  for (const route of routes) {
    const match = route.method === method ? route.pattern.exec(path) : null;
    if (match) return { route, params: { ...match.groups } };
  }
  return null;
}
