/*
 * Orders images over HTTP and follows them to their end, once through socket messages and once by
 * ending the held jobs by hand. Both tests share one signed-in service and run in sequence. The
 * second therefore sets its own credit balance instead of relying on what the first has left.
 */
import { expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { LONG_TIMEOUT, openSignedInService } from './testing/test-service';

const context = await openSignedInService();

/**
 * Collects the messages in order of arrival. The listener is attached before the wait for the
 * connection, so an early message isn't lost.
 */
async function openSocket() {
  const socket = new WebSocket(`${context.service.origin.replace('http', 'ws')}/api/ai/jobs/ws`, {
    headers: { Cookie: context.client.cookie },
  });
  const messages: Record<string, unknown>[] = [];
  socket.on('message', (data) => messages.push(JSON.parse(String(data))));
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
  return { socket, messages, send: (message: object) => socket.send(JSON.stringify(message)) };
}

test('an order is charged, and its images are announced on the socket', async () => {
  const { messages, send, socket } = await openSocket();
  const { body } = await context.client.post('/api/ai/queue', { prompt: 'A rocket', numImages: 2 });
  expect(body).toMatchObject({ creditsRemaining: expect.any(Number), creditsReserved: expect.any(Number) });
  const predictionIds = body.predictionIds as string[];
  expect(predictionIds).toHaveLength(2);
  // The unknown id shows that one bad id doesn't spoil the subscription: it is confirmed with the
  // others and then fails alone.
  send({ type: 'subscribe', predictionIds: [...predictionIds, 'unknown'], tabId: 'tab' });
  await expect.poll(() => messages.filter(({ type }) => type === 'prediction_completed').length, LONG_TIMEOUT).toBe(2);
  expect(messages[0]).toEqual({ type: 'subscribed', predictionIds: [...predictionIds, 'unknown'] });
  expect(messages.find(({ predictionId }) => predictionId === 'unknown')).toMatchObject({
    type: 'prediction_failed',
    lastError: 'Generation not found',
  });
  const { body: job } = await context.client.get(`/api/ai/jobs?jobIds=${body.jobId}`);
  const [{ images }] = job.jobs as [{ images: { id: string; url: string }[] }];
  const response = await context.client.fetch('GET', images[0]?.url ?? '');
  expect(response.headers.get('content-type')).toBe('image/png');
  expect((await response.arrayBuffer()).byteLength).toBeGreaterThan(1000);
  send({ type: 'ping' });
  // The pong can be expected as the last message because both images have been announced by now.
  await expect.poll(() => messages.at(-1), LONG_TIMEOUT).toEqual({ type: 'pong' });
  // Registered before the device is revoked, since the event fires once. Code 1008 means a policy
  // violation in the WebSocket standard.
  const closed = new Promise((resolve) => socket.once('close', resolve));
  context.service.revokeDevice();
  expect(await closed).toBe(1008);
});

test("a failed image is refunded, but a censored one isn't", async () => {
  // Holds the jobs so that the calls to endJob below decide how each image ends.
  context.service.holdJobs({ hold: true });
  context.service.setCredits({ credits: 1000 });
  const { body } = await context.client.post('/api/ai/queue', { prompt: 'A leaf', numImages: 2 });
  // The price of both images. If it is 20, the balance falls to 980, and the refund for the failed
  // image alone raises it to 990, which is 1000 - 20 / 2.
  const price = 1000 - Number(body.creditsRemaining);
  const [first, second] = body.predictionIds as string[];
  await context.service.endJob({ predictionId: first, status: 'failed', lastError: 'Out of paint' });
  await context.service.endJob({ predictionId: second, status: 'censored' });
  expect((await context.client.get('/api/credits/balance')).body.credits).toBe(1000 - price / 2);
  expect((await context.client.get(`/api/ai/jobs?jobIds=${body.jobId}`)).body.jobs).toEqual([
    expect.objectContaining({ status: 'failed', refunded: true, lastError: 'Out of paint', images: [] }),
  ]);
});
