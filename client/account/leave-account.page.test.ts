// The road of a page in a browser, where no host signs out.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { signOutHere } from './leave-account';

const assign = vi.fn();
beforeEach(() => {
  const events = new EventTarget();
  vi.stubGlobal('window', events);
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} });
  vi.stubGlobal('sessionStorage', { removeItem: () => {} });
  vi.stubGlobal('location', { assign });
});
afterEach(() => {
  vi.unstubAllGlobals();
  assign.mockClear();
});

test('in a browser the service ends the session, and the first page follows', async () => {
  const fetchFromService = vi.fn(async () => Response.json({ success: true }));
  vi.stubGlobal('fetch', fetchFromService);
  await signOutHere();
  expect(fetchFromService).toHaveBeenCalledWith('/api/auth/sign-out', expect.objectContaining({ method: 'POST' }));
  expect(assign).toHaveBeenCalledWith('/');
});

test('who could not be signed out stays, and learns why', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ message: 'Please wait.' }, { status: 429 }));
  await expect(signOutHere()).rejects.toThrow('Please wait.');
  expect(assign).not.toHaveBeenCalled();
});
