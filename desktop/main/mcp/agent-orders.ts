// Paid orders of agents, who see no price. An agent may time out, or the host may quit, before the response arrives:
// repeating the same call then retries the order instead of placing another one.
import { type OpenOrder, PaidOrders } from '@/lib/operations/paid-orders';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import type { DesktopStore } from '../store/desktop-store';
import { responseArrayBufferToJson } from './tools/context';

const MAX_ORDER_AGE_MS = 10 * 60 * 1000;

const NOTE = 'agent-orders';

export function createAgentOrders(remoteApi: DesktopRemoteApiProxy, store: DesktopStore): PaidOrders {
  const isFresh = ({ orderedAt }: OpenOrder) => Date.now() - orderedAt < MAX_ORDER_AGE_MS;
  return new PaidOrders(
    {
      read: async (account) => {
        const orders: readonly OpenOrder[] = JSON.parse(store.readNote(account, NOTE) ?? '[]'); // stored by `write`
        return orders.filter(isFresh);
      },
      write: async (account, orders) => {
        store.writeNote(account, NOTE, orders.length > 0 ? JSON.stringify(orders) : null);
      },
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
