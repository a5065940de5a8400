import { describe, expect, test } from 'vitest';
import { SERVICE_ORIGIN } from '@/config/deployment';
import { TestClient } from './testing/client';
import { openSignedInService } from './testing/test-service';

const context = await openSignedInService();

/** Signs in as in a browser, where pages send no device credentials. */
async function openBrowser(email = 'pro@glimbra.example', password = 'Password1') {
  const browser = new TestClient(context.service.origin, 'browser');
  const response = await browser.post('/api/auth/sign-in/email', { email, password });
  return { browser, response };
}

describe('credentials', () => {
  test('a new password can end all other sessions', async () => {
    const { browser } = await openBrowser();
    const change = { currentPassword: 'Password1', newPassword: 'Password2', revokeOtherSessions: true };
    const wrong = await context.client.post('/api/auth/change-password', { ...change, currentPassword: 'Wrong' });
    expect(wrong).toMatchObject({ status: 400, body: { message: 'Invalid password' } });
    expect((await browser.get('/api/subscription')).status).toBe(200);
    expect((await context.client.post('/api/auth/change-password', change)).status).toBe(200);
    expect((await browser.get('/api/subscription')).status).toBe(401);
    expect((await browser.get('/api/auth/session')).body).toEqual({ value: null });
    expect((await context.client.get('/api/subscription')).status).toBe(200);
    expect((await openBrowser()).response).toMatchObject({ status: 401, body: { error: 'Invalid email or password' } });
    expect((await openBrowser(undefined, 'Password2')).response.body.user).toMatchObject({
      id: 'user_pro',
      image: null,
    });
  });

  test('an email address changes when the mailed link is opened, which works only once', async () => {
    const change = { newEmail: 'ada@glimbra.example', callbackURL: `${SERVICE_ORIGIN}/auth/verify-result` };
    const taken = await context.client.post('/api/auth/change-email', { ...change, newEmail: 'free@glimbra.example' });
    expect(taken).toMatchObject({ status: 409, body: { message: 'This email is already in use' } });
    await context.client.post('/api/auth/change-email', change);
    const read = async () => ((await context.client.get('/api/auth/session')).body.user as { email: string }).email;
    expect(await read()).toBe('pro@glimbra.example');
    const [mail] = context.service.outbox();
    expect((await fetch(mail?.url ?? '')).url).toBe(`${context.service.origin}/auth/verify-result`);
    expect(await read()).toBe('ada@glimbra.example');
    expect(await (await fetch(mail?.url ?? '')).text()).toContain('This link has expired');
  });

  test('a deleted account signs its devices out', async () => {
    await context.client.request('DELETE', '/api/user/delete');
    expect((await context.client.get('/api/subscription')).status).toBe(401);
    const { deviceId, credential } = context.client;
    const refreshed = await context.client.post('/api/auth/desktop/refresh-session', { deviceId, credential });
    expect(refreshed).toMatchObject({ status: 401, body: { error: 'Desktop device user no longer exists' } });
  });

  test('a passkey signs in with its own challenge, and only once', async () => {
    const signChallenge = async (client: TestClient, action: string) => {
      const { body } = await client.post('/api/auth/passkey/options', { action });
      const clientDataJSON = Buffer.from(JSON.stringify({ challenge: body.challenge })).toString('base64url');
      return { action, response: { id: 'key', response: { clientDataJSON } } };
    };
    const guest = new TestClient(context.service.origin, 'browser');
    expect((await guest.post('/api/auth/passkey/options', { action: 'add' })).status).toBe(401);
    const { body } = await context.client.post('/api/auth/passkey/verify', await signChallenge(context.client, 'add'));
    const assertion = await signChallenge(guest, 'sign-in');
    expect((await guest.post('/api/auth/passkey/verify', assertion)).body.user).toMatchObject({ id: 'user_pro' });
    expect((await guest.post('/api/auth/passkey/verify', assertion)).status).toBe(400);
    expect((await context.client.post('/api/auth/passkey/delete', { id: body.id })).status).toBe(200);
    expect((await guest.post('/api/auth/passkey/verify', await signChallenge(guest, 'sign-in'))).status).toBe(401);
  });
});

test('invitation codes are limited, can be revoked to create others, and allow one sign-up each', async () => {
  const create = () => context.client.post('/api/auth/invitation/create', {});
  const codes = [];
  for (let count = 0; count < 5; count++) codes.push((await create()).body);
  expect((await create()).status).toBe(403);
  expect((await context.client.post('/api/auth/invitation/create-reusable', { maxUses: null })).status).toBe(403);
  const [first, second] = codes;
  expect((await context.client.post('/api/auth/invitation/revoke', { codeId: first?.id })).status).toBe(200);
  expect((await context.client.get('/api/auth/invitation/list')).body).toMatchObject({ stats: { remaining: 1 } });

  const signUp = (invitationCode: unknown) => {
    const account = { email: 'ada@glimbra.example', password: 'Password3', name: 'Ada', invitationCode };
    return new TestClient(context.service.origin).post('/api/auth/sign-up/email', account);
  };
  expect(await signUp(first?.code)).toMatchObject({ status: 400, body: { message: 'Invalid invitation code' } });
  expect((await signUp(second?.code)).body.user).toMatchObject({ email: 'ada@glimbra.example' });
  expect(await signUp(undefined)).toMatchObject({ status: 409, body: { message: 'User already exists' } });
  expect((await context.client.post('/api/auth/invitation/revoke', { codeId: second?.id })).status).toBe(409);
});

describe('a purchase', () => {
  const verify = async () => (await context.client.get('/api/credits/verify?checkout_id=c1')).body;

  test('is confirmed as soon as it is paid, and credited only once', async () => {
    expect(await verify()).toEqual({ verified: false, retryAfter: 2000 });
    const { body } = await context.client.post('/api/credits/checkout-handoff', { productId: 'p', checkoutId: 'c1' });
    const page = `${context.service.origin}/checkout?productId=p&checkout_id=c1&handoff=${body.handoffToken}&metadata=${encodeURIComponent('{"packageId":"CREDITS_200"}')}`;
    expect(await (await fetch(page)).text()).toContain('CREDITS_200 for pro@glimbra.example');
    expect(await (await fetch(page)).text()).toContain('This checkout has expired');
    context.service.pay({ checkoutId: 'c1', outcome: 'paid' });
    context.service.pay({ checkoutId: 'c1', outcome: 'paid' });
    expect(await verify()).toEqual({ verified: true, payment: { amount: 24_000 }, balance: 74_000 });
    const otherClient = new TestClient(context.service.origin);
    await otherClient.signIn('free@glimbra.example');
    expect((await otherClient.get('/api/credits/verify?checkout_id=c1')).body).toEqual({
      verified: false,
      retryAfter: 2000,
    });
  });

  test('can start in a signed-in browser', async () => {
    const browser = new TestClient(context.service.origin, 'browser');
    await browser.post('/api/auth/sign-in/email', { email: 'free@glimbra.example', password: 'Password1' });
    const metadata = encodeURIComponent('{"packageId":"CREDITS_50","checkoutId":"c2"}');
    const { body } = await browser.get(`/checkout?productId=p&metadata=${metadata}`);
    expect(body.text).toContain('CREDITS_50 for free@glimbra.example');
  });

  test('that was cancelled needs no further polling', async () => {
    context.service.pay({ checkoutId: 'c1', outcome: 'cancelled' });
    expect(await verify()).toEqual({ verified: false });
  });
});

test('transactions are paginated, and match their balances', async () => {
  await context.client.post('/api/ai/vectorize-queue', { sourceImageId: 'up_pro_1' });
  const { body } = await context.client.get('/api/credits/transactions?page=1&pageSize=100');
  const transactions = body.transactions as { amount: number; balanceAfter: number; description: string }[];
  expect(body.pagination).toEqual({ page: 1, pageSize: 100, totalPages: 1, total: 46 });
  expect(transactions[0]).toMatchObject({ type: 'usage', amount: -25, balanceAfter: 49_975 });
  const steps = transactions.slice(1).map(({ balanceAfter }, index) => {
    const newer = transactions[index];
    return newer && newer.balanceAfter - newer.amount === balanceAfter;
  });
  expect(steps.every(Boolean)).toBe(true);
  expect(transactions.filter(({ description }) => /free.*credit/i.test(description))).toHaveLength(1);
});
