import { expect, test } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { authClient } from './auth-client';

const asHost = (body: unknown, status?: number) =>
  installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'user_1' }),
    'api.request': sampleResponse(body, status),
  });

test('sends each request to its path, with JSON only if it has a body', async () => {
  const host = asHost({ success: true });
  const change = { currentPassword: 'Old1', newPassword: 'New1', revokeOtherSessions: true };
  expect(await authClient.changePassword(change)).toEqual({ data: { success: true }, error: null });
  await authClient.signOut();
  const [[changing], [signingOut]] = host.calls('api.request') as [[object], [object]];
  expect(changing).toMatchObject({
    url: '/api/auth/change-password',
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: { kind: 'text', text: JSON.stringify(change) },
  });
  expect(signingOut).toMatchObject({ url: '/api/auth/sign-out', headers: {}, body: { kind: 'empty' } });
});

test.each([
  [{ error: 'Invalid password', message: 'Invalid password' }, 'Invalid password'],
  [{ error: 'Only this' }, 'Only this'],
  ['<html>Bad gateway</html>', ''],
])('returns a refusal as an error: %j', async (body, message) => {
  asHost(body, 429);
  const { data: nothing, error } = await authClient.sendVerificationEmail({ email: 'a@b.example', callbackURL: '/' });
  expect([nothing, error]).toEqual([null, { message, status: 429 }]);
});

test('reads the list of invitation codes, even if fields are missing', async () => {
  asHost({ codes: [{ id: 'c1', code: 'ABCD1234', status: 'active', createdAt: 5 }, null] });
  const { data } = await authClient.invitation.list();
  expect(data).toEqual({
    codes: [
      { id: 'c1', code: 'ABCD1234', status: 'active', isReusable: false, maxUses: null, usesCount: 0, createdAt: 5 },
    ],
    stats: { remaining: 0 },
    isSystemUser: false,
  });
});
