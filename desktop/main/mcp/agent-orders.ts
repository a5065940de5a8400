// Paid orders of agents. They don't see the price, and give up when an answer takes them too long: then the same call is
// another try, not another order.
import { type OpenOrder, PaidOrders } from '@/lib/operations/paid-orders';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import { responseArrayBufferToJson } from './tools/context';

const MEMORY_MS = 10 * 60 * 1000;

export function createAgentOrders(remoteApi: DesktopRemoteApiProxy): PaidOrders {
  const memory = new Map<string, readonly OpenOrder[]>();
  const isFresh = ({ orderedAt }: OpenOrder) => Date.now() - orderedAt < MEMORY_MS;
  return new PaidOrders(
    {
      read: async (account) => (memory.get(account) ?? []).filter(isFresh),
      write: async (account, orders) => void memory.set(account, orders),
    },
    async ({ path, account }, body) => {
      const response = await remoteApi.request({
        url: path,
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: { kind: 'text', text: JSON.stringify(body) },
        expectedNamespace: account,
      });
      return { status: response.status, data: responseArrayBufferToJson(response) };
    },
  );
}
