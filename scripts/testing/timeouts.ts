// Raises the default timeout of `vi.waitFor` and `vi.waitUntil` for busy machines, but keeps it below a test's own.
import { vi } from 'vitest';

const TIMEOUT_MS = 25_000;
const { waitFor, waitUntil } = vi;

/** Options that set only an interval also get the raised timeout. */
const withTimeout = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === 'number' ? options : { timeout: TIMEOUT_MS, ...options };

vi.waitFor = (callback, options) => waitFor(callback, withTimeout(options));
vi.waitUntil = (callback, options) => waitUntil(callback, withTimeout(options));
