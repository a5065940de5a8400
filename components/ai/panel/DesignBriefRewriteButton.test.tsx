import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiResponse } from '@/desktop/shared/remote-api';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { createAppIconBrief } from '@/lib/ai/design-brief';
import { freezeClock } from '@/lib/testing/freeze-clock';
import { DesignBriefRewriteButton } from './DesignBriefRewriteButton';

const field = page.getByRole('textbox');
const rewrite = page.getByRole('button', { name: 'AI rewrite' });
const cancel = page.getByRole('button', { name: 'Cancel rewrite' });
const undo = page.getByRole('button', { name: 'Undo rewrite' });
const alert = page.getByRole('alert');

const onSignIn = vi.fn();

function Direction({ start = 'a fox', userId = 'ada' }: { start?: string; userId?: string | null }) {
  const [description, setDescription] = useState(start);
  const choices = { style: 'flat', usage: 'game', subUsage: 'game-rpg' };
  return (
    <>
      <textarea value={description} onChange={({ target }) => setDescription(target.value)} />
      <DesignBriefRewriteButton
        brief={createAppIconBrief(description, choices)}
        userId={userId}
        onSignIn={onSignIn}
        onChange={setDescription}
      />
    </>
  );
}

type ServiceResponse = RemoteApiResponse | (() => Promise<RemoteApiResponse>);

function show(response: ServiceResponse, props: Parameters<typeof Direction>[0] = {}) {
  onSignIn.mockClear();
  const host = installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }), 'api.request': response });
  return { host, screen: render(<Direction {...props} />, { wrapper: TestLanguage }) };
}

/** A response that arrives when the test calls `release`. */
function holdResponse() {
  const { promise, resolve } = Promise.withResolvers<RemoteApiResponse>();
  return { response: () => promise, release: () => resolve(sampleResponse({ description: 'late' })) };
}

test('rewrites the text, and offers to undo that while the new text is unchanged', async () => {
  const { host, screen } = show(sampleResponse({ description: 'a sly fox' }));
  await screen;
  await rewrite.click();
  await expect.element(field).toHaveValue('a sly fox');
  const [[request] = []] = host.calls('api.request');
  expect(request).toMatchObject({ url: '/api/ai/rewrite', method: 'POST' });
  expect(JSON.stringify(request)).toContain('game-rpg');

  await field.fill('a sly fox!');
  await expect.element(undo).not.toBeInTheDocument();
  await field.fill('a sly fox');
  await undo.click();
  await expect.element(field).toHaveValue('a fox');
  await expect.element(undo).not.toBeInTheDocument();
});

test('a double click starts a rewrite, and does not cancel it', async () => {
  const { response, release } = holdResponse();
  const { host, screen } = show(response);
  await screen;
  freezeClock();
  await rewrite.dblClick();
  await expect.element(cancel).toBeVisible();
  release();
  await expect.element(field).toHaveValue('late');
  expect(host.calls('api.request')).toHaveLength(1);
});

test.each([
  [sampleResponse({}, 429), 'Too many rewrites. Please try again later.'],
  [sampleResponse({}, 503), 'AI rewrite is currently unavailable.'],
  [sampleResponse({}, 426), 'Unable to rewrite. Please try again.'],
  [sampleResponse({ description: ' ' }), 'Unable to rewrite. Please try again.'],
  [sampleResponse({ description: 'x'.repeat(2001) }), 'Unable to rewrite. Please try again.'],
  [() => Promise.reject(new Error('No connection')), 'No connection'],
  [() => Promise.reject(new Error('fetch failed')), 'No connection to Glimbra.'],
  [sampleResponse('<html>'), 'Glimbra is having trouble right now.'],
])('keeps the text and reports why it was not rewritten (case %#)', async (response, message) => {
  await show(response).screen;
  await rewrite.click();
  await expect.element(alert).toHaveTextContent(message);
  await expect.element(field).toHaveValue('a fox');

  await field.fill('a red fox');
  await expect.element(alert).not.toBeInTheDocument();
  await field.fill('a fox');
  await expect.element(alert).toHaveTextContent(message);
});

test('never lets a late response replace newer text', async () => {
  const { response, release } = holdResponse();
  const { host, screen } = show(response);
  await screen;
  await rewrite.click();
  await expect.element(cancel).toBeVisible();
  await expect.poll(() => host.calls('api.request').length).toBe(1);
  await field.fill('a fox!');
  await field.fill('a fox');
  await expect.element(rewrite).toBeEnabled();
  release();
  // Once the second rewrite has ended, the first response has been handled as well.
  host.respond('api.request', sampleResponse({}, 429));
  await rewrite.click();
  await expect.element(alert).toBeVisible();
  await expect.element(field).toHaveValue('a fox');
});

test('shows no error when the user cancels', async () => {
  await show(holdResponse().response).screen;
  await rewrite.click();
  await cancel.click();
  await expect.element(rewrite).toBeEnabled();
  await expect.element(alert).not.toBeInTheDocument();
});

test.each([
  ['nobody is signed in', null, 0],
  ['the session has ended', 'ada', 1],
])('asks to sign in when %s', async (_, userId, requests) => {
  const { host, screen } = show(sampleResponse({}, 401), { userId });
  await screen;
  await rewrite.click();
  await expect.poll(() => onSignIn.mock.calls.length).toBe(1);
  await expect.element(rewrite).toBeEnabled();
  await expect.element(alert).not.toBeInTheDocument();
  expect(host.calls('api.request')).toHaveLength(requests);
});

test.each([
  [' \n', false],
  ['x'.repeat(2000), true],
  ['x'.repeat(2001), false],
])('is enabled only for texts that the service accepts (case %#)', async (start, isEnabled) => {
  await show(sampleResponse({}), { start }).screen;
  await (isEnabled ? expect.element(rewrite).toBeEnabled() : expect.element(rewrite).toBeDisabled());
});
