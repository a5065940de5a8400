import { expect, test } from 'vitest';
import { type OpenOrder, PaidOrders } from './paid-orders';

const order = { path: '/api/ai/queue', account: 'user', choice: { prompt: 'A fox' }, body: {} } as const;

function createMemory() {
  let kept: readonly OpenOrder[] = [];
  return {
    read: async () => kept,
    write: async (_: string, orders: readonly OpenOrder[]) => {
      kept = orders;
    },
  };
}

test('an order whose answer comes after its agent has left is the same when it comes again', async () => {
  const agent = new AbortController();
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(createMemory(), async (_, { requestId }) => {
    sentIds.push(requestId);
    agent.abort();
    return { status: 200, data: { jobId: 'fox' } };
  });
  await orders.place(order, agent.signal);
  expect(await orders.place(order)).toMatchObject({ kind: 'taken', isEarlier: true });
  await orders.place(order);
  const [lost, again, next] = sentIds;
  expect(again).toBe(lost);
  expect(next).not.toBe(lost);
});

test('nothing is ordered for an agent that has left before, and its next try is no second order', async () => {
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(createMemory(), async (_, { requestId }) => {
    sentIds.push(requestId);
    return { status: 200, data: { jobId: 'fox' } };
  });
  expect(await orders.place(order, AbortSignal.abort())).toMatchObject({ kind: 'lost' });
  expect(sentIds).toEqual([]);
  expect(await orders.place(order)).toMatchObject({ kind: 'taken' });
});

test('"too many requests" after a lost answer says nothing of the order: the next try asks for the same', async () => {
  const answers = [502, 429, 200];
  const sentIds: unknown[] = [];
  const orders = new PaidOrders(createMemory(), async (_, { requestId }) => {
    sentIds.push(requestId);
    return { status: answers.shift() ?? 200, data: { jobId: 'fox' } };
  });
  const upscale = { ...order, path: '/api/ai/upscale-queue' } as const;
  for (const kind of ['lost', 'refused', 'taken']) expect(await orders.place(upscale)).toMatchObject({ kind });
  expect(new Set(sentIds).size).toBe(1);
});
