import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, expect, test } from 'vitest';
import { readText } from './read-response';

setFlagsFromString('--expose_gc');
const cleanMemory: () => void = runInNewContext('gc');

/** Sends the beginning of a response, and then stalls. */
const server = createServer((_request, response) => {
  response.write('x'.repeat(1000));
}).listen(0, '127.0.0.1');
afterEach(() => {
  server.closeAllConnections();
  server.close();
});

test('aborts a stalled transfer, even after a garbage collection', async () => {
  if (!server.listening) await once(server, 'listening');
  const controller = new AbortController();
  const response = await fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, {
    redirect: 'error',
    signal: controller.signal,
  });
  const text = readText(response, controller.signal);
  for (let round = 0; round < 5; round += 1) {
    await new Promise((resolve) => setTimeout(resolve, 20));
    cleanMemory();
  }
  controller.abort(new Error('too slow'));
  await expect(text).rejects.toThrow('too slow');
  await expect(readText(new Response('x'.repeat(11)), new AbortController().signal, 10)).rejects.toThrow('too large');
});
