import { expect, test } from 'vitest';
import { type OpenOrder, PaidOrders } from './paid-orders';

const order = { path: '/api/ai/queue', account: 'user', choice: { prompt: 'A fox' }, body: {} } as const;

function createStorage() {
  let stored: readonly OpenOrder[] = [];
  return {
    read: async () => stored,
    write: async (_: string, orders: readonly OpenOrder[]) => {
      stored = orders;
    },
  };
}

test('repeats an order under the same id when its agent disconnected before the response', async () => {
  const agent = new AbortController();
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(createStorage(), async (_, { requestId }) => {
    sentIds.push(requestId);
    agent.abort();
    return { status: 200, data: { jobId: 'fox' } };
  });
  await orders.place(order, agent.signal);
  expect(await orders.place(order)).toMatchObject({ kind: 'taken', mayBeRepeated: true });
  await orders.place(order);
  const [lost, again, next] = sentIds;
  expect(again).toBe(lost);
  expect(next).not.toBe(lost);
});

test('sends no order for an agent that has already disconnected, but sends its next attempt', async () => {
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(createStorage(), async (_, { requestId }) => {
    sentIds.push(requestId);
    return { status: 200, data: { jobId: 'fox' } };
  });
  expect(await orders.place(order, AbortSignal.abort())).toMatchObject({ kind: 'lost' });
  expect(sentIds).toEqual([]);
  expect(await orders.place(order)).toMatchObject({ kind: 'taken' });
});

test('keeps the id of an order through a lost response and "too many requests"', async () => {
  const statuses = [502, 429, 200];
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(createStorage(), async (_, { requestId }) => {
    sentIds.push(requestId);
    return { status: statuses.shift() ?? 200, data: { jobId: 'fox' } };
  });
  const upscale = { ...order, path: '/api/ai/upscale-queue' } as const;
  for (const kind of ['lost', 'refused', 'taken']) expect(await orders.place(upscale)).toMatchObject({ kind });
  expect(new Set(sentIds).size).toBe(1);
});
