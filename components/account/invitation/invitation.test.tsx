/*
 * Tests the invitation dialog in a real browser against a fake desktop bridge, and the input rules
 * directly. The fake service has no logic: it answers with whatever the shared variable holds at
 * that moment, so a test sets the state it expects after a change before it clicks. The dialog
 * then reloads its list and shows that state, and the recorded requests prove what was sent.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { InvitationCodeRecord } from '@/client/account/invitation-codes';
import { type FakeHost, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { formatCreationDate, isCustomCodeValid, readMaxUses } from './code-rules';
import { InvitationDialog } from './InvitationDialog';

/**
 * An active, unused single-use code unless told otherwise. Noon UTC is January 5 in time zones
 * from UTC-12 to UTC+11, so the expected date doesn't depend on the machine there.
 */
const code = (name: string, given: Partial<InvitationCodeRecord> = {}) => ({
  id: `id-${name}`,
  code: name,
  status: 'active',
  isReusable: false,
  maxUses: 1,
  usesCount: 0,
  createdAt: '2026-01-05T12:00:00.000Z',
  ...given,
});

let host: FakeHost;
let service: { codes: object[]; stats: { remaining: number }; isSystemUser: boolean };

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The answer to requests is a function, so that it reads the variable anew for each request. A
  // fixed response would keep the first list.
  host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': () => sampleResponse(service),
  });
});

const open = () => render(<InvitationDialog open={true} onOpenChange={() => {}} />, { wrapper: TestLanguage });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const row = (name: string) => page.getByRole('article', { name });

/** All requests to the service except those for the list. */
const changes = () =>
  host
    .calls('api.request')
    .map(([{ url, body }]) => [url.split('/').at(-1), body?.kind === 'text' ? JSON.parse(body.text) : null])
    .filter(([action]) => action !== 'list');

test('creates codes within the quota, and revokes unused ones', async () => {
  service = {
    codes: [
      code('FREECODE'),
      code('USEDCODE', { status: 'used', usesCount: 1 }),
      code('MANYCODE', { isReusable: true, maxUses: null, usesCount: 1 }),
    ],
    stats: { remaining: 1 },
    isSystemUser: false,
  };
  await open();
  await expect.element(row('FREECODE')).toHaveTextContent('ActiveCreated: Jan 5, 2026');
  await expect.element(row('MANYCODE')).toHaveTextContent('Reusable1/∞');
  const actionsOf = (name: string) => row(name).getByRole('button').elements().length;
  // The unused code can be copied and revoked, the used one neither. The reusable one has a use
  // already, so it can only be copied.
  expect(['FREECODE', 'USEDCODE', 'MANYCODE'].map(actionsOf)).toEqual([2, 0, 1]);

  // Set before the click, because the reload follows creation immediately. A quota of 0 must then
  // disable the button.
  service = { ...service, codes: [code('NEXTCODE'), ...service.codes], stats: { remaining: 0 } };
  await button('Create Code').click();
  await expect.element(row('NEXTCODE')).toBeVisible();
  await expect.element(button('Create Code')).toBeDisabled();

  await row('FREECODE').getByRole('button', { name: 'Revoke' }).click();
  const question = page.getByRole('alertdialog');
  await expect.element(question).toHaveTextContent('Your remaining quota will be restored.');
  service = { ...service, codes: [code('FREECODE', { status: 'revoked' })] };
  await question.getByRole('button', { name: 'Revoke' }).click();
  await expect.element(row('FREECODE')).toHaveTextContent('Revoked');
  // The question closes after the list has been reloaded, so it may still be there when the row
  // has changed.
  await vi.waitFor(() => expect(question.query()).toBeNull());
  expect(changes()).toEqual([
    ['create', {}],
    ['revoke', { codeId: 'id-FREECODE' }],
  ]);
});

test('lets a system user create a reusable code', async () => {
  // A quota of 0 shows that it doesn't hold back a system user.
  service = { codes: [], stats: { remaining: 0 }, isSystemUser: true };
  await open();
  await button('Create Code').click();
  const field = page.getByLabelText('Custom Code (optional, 8 characters)');
  // Only 7 characters, one too few.
  await userEvent.fill(field, 'launch2');
  await expect.element(page.getByText('Code must be 8 alphanumeric characters')).toBeVisible();
  await expect.element(button('Create Reusable Code')).toBeDisabled();
  await userEvent.fill(field, 'launch26');
  await page.getByRole('radio', { name: 'Limited', exact: true }).click();
  await userEvent.fill(page.getByRole('spinbutton'), '30');

  vi.spyOn(console, 'error').mockImplementation(() => {});
  // From here on, all requests are refused, until the function is installed again below.
  host.respond('api.request', sampleResponse({ error: 'This code is taken.' }, 409));
  await button('Create Reusable Code').click();
  await vi.waitFor(() => expect(console.error).toHaveBeenCalledWith(expect.any(String), 'This code is taken.'));
  // The form has survived the refusal with its input, converted to upper case.
  await expect.element(field).toHaveValue('LAUNCH26');

  host.respond('api.request', () => sampleResponse(service));
  await button('Create Reusable Code').click();
  await vi.waitFor(() => expect(field.query()).toBeNull());
  // The refused attempt and the accepted one send the same request.
  expect(changes()).toEqual(Array(2).fill(['create-reusable', { code: 'LAUNCH26', maxUses: 30 }]));
});

test("validates the form's input, and formats dates from the service", () => {
  // The blank passes because it is trimmed to nothing. The last two fail for 7 characters and for
  // a hyphen.
  expect(['', ' ', 'abcd1234', 'abcd123', 'abcd-123'].map(isCustomCodeValid)).toEqual([true, true, true, false, false]);
  expect(['12abc', '0', '', 'x5'].map(readMaxUses)).toEqual([12, null, null, null]);
  // Built in local time, like the expected text. Formatting in UTC would give January 4 in zones
  // ahead of it.
  const justAfterMidnight = new Date(2026, 0, 5, 0, 10).getTime();
  expect([null, 'soon', justAfterMidnight].map(formatCreationDate)).toEqual(['—', '—', 'Jan 5, 2026']);
});
