import { afterEach, expect, test, vi } from 'vitest';
import { signInWithProvider } from './provider-sign-in';

afterEach(() => vi.restoreAllMocks());

const request = { provider: 'google', callbackURL: '/editor?workspace=iconset' } as const;

test.each<[string, () => Response, string | null]>([
  ['a valid page', () => Response.json({ url: 'https://accounts.example/' }), 'https://accounts.example/'],
  ['a refusal', () => Response.json({ message: 'Not today' }, { status: 403 }), null],
  ['an invalid URL', () => Response.json({ url: 'javascript:alert(1)' }), null],
])('the sign-in window opens at the click, and stays open only for a valid page: %s', async (_, respond, url) => {
  // Mocked because the browser would block a window that no real click has opened.
  const opened = { focus: vi.fn(), close: vi.fn(), location: { replace: vi.fn() } };
  const open = vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window);
  const fetchSpy = vi.spyOn(window, 'fetch').mockImplementation(async () => respond());
  await signInWithProvider(request).catch(() => undefined);
  expect(open).toHaveBeenCalledBefore(fetchSpy);
  expect(JSON.parse(String(fetchSpy.mock.calls[0]?.[1]?.body))).toEqual({
    provider: 'google',
    callbackURL: '/editor?workspace=iconset&sign_in_window=true',
  });
  expect(opened.location.replace.mock.calls).toEqual(url ? [[url]] : []);
  expect(opened.close).toHaveBeenCalledTimes(url ? 0 : 1);
});
