import { StrictMode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { shouldShowTutorial } from '@/client/onboarding/tutorial-completion';
import { type FakeHost, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { measureHole, placeCard } from './place-card';
import { TutorialOverlay } from './TutorialOverlay';
import { TutorialProvider, useTutorial } from './TutorialProvider';

const STORAGE_KEY = 'glimbra-tutorial-state';
const button = (name: string) => page.getByRole('button', { name, exact: true });
const shows = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible();

beforeEach(() => {
  localStorage.clear();
  useSessionStore.getState().reset();
});

const countRequests = (host: FakeHost, way: string) =>
  host.calls('api.request').filter(([{ method }]) => method === way).length;

function Start() {
  const { startTutorial } = useTutorial();
  return (
    <button type="button" onClick={startTutorial}>
      Start
    </button>
  );
}

/** An editor with these parts visible, and another part hidden. */
const Editor = ({ parts }: { readonly parts: readonly string[] }) => (
  <StrictMode>
    <TestLanguage>
      <TutorialProvider>
        <Start />
        {parts.map((part) => (
          <div key={part} data-tutorial-id={`tutorial-${part}`} style={{ width: 200, height: 40 }} />
        ))}
        <div data-tutorial-id="tutorial-export-options" style={{ width: 9, height: 9, visibility: 'hidden' }} />
        <TutorialOverlay />
      </TutorialProvider>
    </TestLanguage>
  </StrictMode>
);

test('leads through the visible parts, and remembers that it was finished', async () => {
  const parts = ['materials-panel', 'preview-panel', 'platform-selector', 'export-button'];
  const { rerender } = await render(<Editor parts={parts} />);
  await button('Start').click();
  await shows('Step 1 of 4');
  await shows('Upload Your Image');
  await expect.element(button('Previous')).toBeDisabled();
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}{Enter}'); // around the card once
  await shows('Preview Your Icon');
  expect(document.querySelector('[aria-live]')).toHaveTextContent('Preview Your Icon');

  // A part that appears after the start is visited, but not counted.
  await rerender(<Editor parts={[...parts, 'style-editor']} />);
  await button('Next').click();
  await shows('Customize Your Style');
  await shows('Step 1 of 4');
  await rerender(<Editor parts={parts} />);

  await button('Next').click();
  await button('Next').click();
  await shows('Generate Icons');
  await button('Previous').click();
  await shows('Select Target Platforms');
  await button('Next').click();
  expect(shouldShowTutorial()).toBe(true);
  await button('Finish').click();
  expect(page.getByRole('dialog').query()).toBeNull();
  expect(shouldShowTutorial()).toBe(false);
  expect(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '')).toEqual({
    completedVersion: 1,
    completedAt: expect.any(Number),
  });
});

test('a tutorial skipped by a signed-in user is not shown on their other devices either', async () => {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': ({ method }) => sampleResponse(method === 'POST' ? {} : { preferences: {} }),
  });
  useSessionStore.getState().hydrateFromSSR(sampleSession('ada'));
  await render(<Editor parts={[]} />);
  await vi.waitFor(() => expect(countRequests(host, 'GET')).toBeGreaterThan(0));
  await button('Start').click();
  await button('Skip tutorial').click();
  await vi.waitFor(() => expect(countRequests(host, 'POST')).toBe(1));
  const saved = localStorage.getItem(STORAGE_KEY);

  localStorage.clear();
  useSessionStore.getState().clearSession();
  await new Promise(requestAnimationFrame);
  host.respond('api.request', sampleResponse({ preferences: { tutorial_completed: saved } }));
  useSessionStore.getState().setSession(sampleSession('ada'));
  await vi.waitFor(() => expect(shouldShowTutorial()).toBe(false));
});

test('a tutorial finished while the service is down is saved to the account later', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const signIn = () => useSessionStore.getState().setSession(sampleSession('ada'));
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': ({ method }) => sampleResponse({ preferences: {} }, method === 'POST' ? 503 : 200),
  });
  signIn();
  await render(<Editor parts={[]} />);
  await button('Start').click();
  await button('Skip tutorial').click();
  await vi.waitFor(() => expect(countRequests(host, 'POST')).toBeGreaterThan(0));

  useSessionStore.getState().clearSession();
  const sent: RemoteApiRequest[] = [];
  host.respond('api.request', async (request) => {
    sent.push(request);
    return sampleResponse({ preferences: {} });
  });
  signIn();
  await vi.waitFor(() => expect(JSON.stringify(sent)).toMatch(/POST.*tutorial_completed.*completedVersion/));
});

test.each([
  ['bottom', { x: 500, y: 100, width: 200, height: 50 }, { left: 440, top: 166 }],
  ['right', { x: 0, y: 48, width: 600, height: 400 }, { left: 616, top: 158 }],
  ['left', { x: 700, y: 100, width: 300, height: 380 }, { left: 364, top: 200 }],
  ['top', { x: 0, y: 0, width: 50, height: 50 }, { left: 16, top: 16 }],
  ['bottom', { x: 900, y: 700, width: 100, height: 60 }, { left: 664, top: 524 }],
] as const)('a card at the %s is placed beside its part, inside the window', (position, hole, place) => {
  expect(placeCard(position, hole, { width: 1000, height: 720 })).toEqual(place);
  expect(placeCard(position, hole, { width: 300, height: 150 })).toEqual({ left: 16, top: 16 });
});

test('the frame surrounds its part, and stays inside the window', () => {
  const window = { width: 1000, height: 720 };
  expect(measureHole({ x: 100, y: 50, width: 200, height: 60 }, 8, window)).toEqual({
    x: 92,
    y: 42,
    width: 216,
    height: 76,
  });
  const panel = { x: 700, y: 48, width: 300, height: 672 };
  expect(measureHole(panel, 8, window)).toEqual({ x: 692, y: 40, width: 304, height: 676 });
});
