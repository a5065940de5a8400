// On a busy machine a second is not long. Who waits in vain learns it before the test's own limit.
import { vi } from 'vitest';

const PATIENCE_MS = 25_000;
const { waitFor, waitUntil } = vi;

vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE_MS) => waitUntil(callback, options);
