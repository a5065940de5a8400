import { expect, it } from 'vitest';
import { isDesktopPaidRequest, isNewWorkRequest } from './admission';

it.each([
  ['POST', '/api/ai/queue', true],
  ['POST', '/api/ai/queue//', true],
  ['GET', '/api/ai/queue', false],
  ['post', '/api/ai/queue', false],
  ['POST', '/api/ai/queue/other', false],
  ['GET', '/checkout/', true],
  ['PUT', '/checkout', false],
  ['POST', '/api/x402/ai/v1/topups/intents/a/pay/', true],
  ['POST', '/api/x402/ai/v1/topups/intents/a/b/pay', false],
  ['POST', '/api/x402/ai/v1/topups/intents//pay', false],
  ['POST', '///', false],
])('whether %s %s starts new work: %s', (method, path, expected) => {
  expect(isNewWorkRequest(path, method)).toBe(expected);
  expect(isDesktopPaidRequest(path, method)).toBe(expected);
});

it.each([
  ['POST', '/api/mcp', true],
  ['POST', '/api/mcp/', false],
  ['POST', '/api/agent/tools/execute', true],
  ['POST', '/api/credits/topup-anything', true],
  ['GET', '/api/credits/topup', false],
])('whether %s %s is a paid request that only the desktop host sends: %s', (method, path, expected) => {
  expect(isDesktopPaidRequest(path, method)).toBe(expected);
  expect(isNewWorkRequest(path, method)).toBe(false);
});
