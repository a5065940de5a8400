import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord } from '@/lib/utils/records';

export type AgentFetch = (url: string, init: RequestInit) => Promise<Response>;

/** Creates a fetch function that sends the agent's token, and renews the token when it has expired. */
export function createAgentFetch(initialToken: string, expectedNamespace: StorageNamespace): AgentFetch {
  let token = initialToken;
  let renewal: Promise<void> | null = null;

  const send = (url: string, init: RequestInit) => {
    const headers = new Headers(init.headers);
    headers.set('x-agent-auth', token);
    return universalFetch(url, { ...init, headers, expectedNamespace });
  };

  const renew = async () => {
    const response = await universalFetch('/api/agent/auth-token', { cache: 'no-store', expectedNamespace });
    const body: unknown = response.ok ? await response.json() : null;
    const renewed = isRecord(body) ? body.token : null;
    if (typeof renewed !== 'string' || !renewed) throw new Error('Unable to renew Agent session');
    token = renewed;
  };

  return async (url, init) => {
    const response = await send(url, init);
    if (response.status !== 403 || !(await isTokenExpired(response.clone()))) return response;
    init.signal?.throwIfAborted();
    renewal ??= renew().finally(() => {
      renewal = null;
    });
    await renewal;
    init.signal?.throwIfAborted();
    return send(url, init);
  };
}

async function isTokenExpired(response: Response): Promise<boolean> {
  const body: unknown = await response.json().catch(() => null);
  return isRecord(body) && body.code === 'expired_agent_auth';
}
