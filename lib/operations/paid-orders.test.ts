import { expect, test } from 'vitest';
import { type OpenOrder, PaidOrders } from './paid-orders';

test('an order whose answer comes after its agent has left is the same when it comes again', async () => {
  let kept: readonly OpenOrder[] = [];
  const memory = {
    read: async () => kept,
    write: async (_: string, orders: readonly OpenOrder[]) => {
      kept = orders;
    },
  };
  const agent = new AbortController();
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(memory, async (_, { requestId }) => {
    sentIds.push(requestId);
    agent.abort();
    return { status: 200, data: { jobId: 'fox' } };
  });
  const order = { path: '/api/ai/queue', account: 'user', choice: { prompt: 'A fox' }, body: {} } as const;

  await orders.place(order, agent.signal);
  expect(await orders.place(order)).toMatchObject({ kind: 'taken', isEarlier: true });
  await orders.place(order);
  const [lost, again, next] = sentIds;
  expect(again).toBe(lost);
  expect(next).not.toBe(lost);
});
