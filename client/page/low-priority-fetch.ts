import { type UniversalFetchOptions, universalFetch } from '@/desktop/bridge/universal-fetch.page';

/** For background work. The priority applies to requests that the page sends itself, not to those of the host. */
export function lowPriorityFetch(
  input: RequestInfo | URL,
  options: Omit<UniversalFetchOptions, 'priority'> = {},
): Promise<Response> {
  return universalFetch(input, { ...options, priority: 'low' });
}
