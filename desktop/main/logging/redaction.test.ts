import { expect, test } from 'vitest';
import { formatLogValue, redactSensitiveText } from '.';

test.each([
  ['sent Bearer ab.c-1_~+/= twice', 'sent Bearer [REDACTED] twice'],
  ['Authorization: Bearer abc', 'Authorization: [REDACTED] [REDACTED]'],
  ['forbearer abc', 'forbearer abc'],
  ['opened with glb_local_Ab-1.~x, fine', 'opened with [REDACTED], fine'],
  ['id gb_desktop_77', 'id [REDACTED]'],
  ['password=hunter2 user=ada', 'password=[REDACTED] user=ada'],
  [`{"api_key": "k-1","n":1}`, `{"api_key": "[REDACTED]","n":1}`],
  [`{ accessToken: 'x', refresh-token : 'y' }`, `{ accessToken: '[REDACTED]', refresh-token : '[REDACTED]' }`],
  ['{"sessionId":"42"}', '{"sessionId":"42"}'],
  ['Cookie: a=1; b=2, c="3"\nHost: x', 'Cookie: [REDACTED]\nHost: x'],
  ['Set-Cookie: a=1; Path=/; secret=2', 'Set-Cookie: [REDACTED]'],
  ['secret: cookie=a b', 'secret: [REDACTED]'],
  ['GET /x?token=abc&page=2 done', 'GET /x?token=[REDACTED]&page=2 done'],
  ['GET /x?page=2&Signature=a,b HTTP', 'GET /x?page=2&Signature=[REDACTED] HTTP'],
  ['?tokens=5&monkey=1', '?tokens=5&monkey=1'],
  [`{ token: 'abc', code: 'ENOENT', tokens: 5 }`, `{ token: '[REDACTED]', code: 'ENOENT', tokens: 5 }`],
])('only masks the secrets in %j', (text, masked) => {
  expect(redactSensitiveText(text)).toBe(masked);
});

test('formats values on one line, without their secrets', () => {
  const nameless = new Error('lost glb_local_1');
  nameless.stack = undefined;
  expect(formatLogValue(nameless)).toBe('Error: lost [REDACTED]');
  expect(formatLogValue(new TypeError('broken'))).toMatch(/^TypeError: broken\n +at /);
  expect(formatLogValue({ a: { b: { c: { d: { e: { f: { g: 1 } } } } } }, password: 'x', text: 'l\nm' })).toBe(
    `{ a: { b: { c: { d: { e: { f: [Object] } } } } }, password: '[REDACTED]', text: 'l\\nm' }`,
  );
  expect(formatLogValue(Array.from({ length: 60 }, () => 0))).toContain('10 more items');
  expect(formatLogValue(['x'.repeat(9000)])).toContain('1000 more characters');
});
