import { type UniversalFetchOptions, universalFetch } from '@/desktop/bridge/universal-fetch.page';

/** For background work. The priority counts for requests that the page sends itself, not for those of the host. */
export function lowPriorityFetch(
  input: RequestInfo | URL,
  options: Omit<UniversalFetchOptions, 'priority'> = {},
): Promise<Response> {
  return universalFetch(input, { ...options, priority: 'low' });
}
