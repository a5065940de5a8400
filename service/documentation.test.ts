/*
 * Compares the endpoints written in docs/service.md with the `/api/` routes of the service, so
 * that neither can change without the other.
 */
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { SERVICE_ROUTES } from './index';

test('docs/service.md describes the endpoints of this stand-in, and no others', () => {
  const text = readFileSync(resolve(import.meta.dirname, '../docs/service.md'), 'utf8');
  const described = text.match(/\b(GET|POST|PUT|PATCH|DELETE) \/api\/[^\s`]+/g);
  const routes = SERVICE_ROUTES.filter(({ path }) => path.startsWith('/api/'));
  // The text may mention an endpoint repeatedly, hence the set; order does not matter.
  expect([...new Set(described)].sort()).toEqual(routes.map(({ method, path }) => `${method} ${path}`).sort());
});
