// Several users share one machine, and one of them has turned off cloud sync.
import { afterEach, expect, test, vi } from 'vitest';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { savePrivacyChoices } from '@/lib/preferences/user-preferences';
import { openTestService } from '@/service/testing/test-service';
import { copyToCloud } from '../materials/copy-to-cloud';
import { signIn, stubLocalStorage } from '../testing/hosted-page';
import { Device, EMPTY_ACCOUNT, FREE_ACCOUNT, inspectCloud } from './testing/device';

const service = await openTestService();
afterEach(async () => {
  await endTestHosts();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

async function signInAs(machine: Device, email: string) {
  await machine.bridge.app.signOut();
  machine.page.enter();
  await signIn(machine.page.host, service, email);
  machine.page.enter();
}

/** Makes one request to the service fail. Returns a function that stops this and returns the number of requests. */
function breakRequest(broken: number) {
  const { fetch } = globalThis;
  let count = 0;
  vi.stubGlobal('fetch', (async (input, options) => {
    if (String(input).startsWith(service.origin) && count++ === broken) throw new TypeError('fetch failed');
    return fetch(input, options);
  }) satisfies typeof fetch);
  return () => {
    vi.stubGlobal('fetch', fetch);
    return count;
  };
}

test('all permitted images, and no others, are uploaded, whichever request fails after a sign-in', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  const stored = stubLocalStorage();
  const machine = await Device.start(service, FREE_ACCOUNT);
  machine.page.enter();
  await savePrivacyChoices({ cloudSyncEnabled: false, analyticsEnabled: true }, true);
  const diary = [await machine.importImage('diary 1'), await machine.importImage('diary 2')];
  if (diary[0]) await machine.exportIcons(diary[0]);

  const sent: string[] = [];
  const visit = async (email: string, broken: number) => {
    await signInAs(machine, email);
    const restoreFetch = breakRequest(broken);
    if (email === FREE_ACCOUNT) await copyToCloud(diary);
    else sent.push((await machine.importImage(`party ${sent.length}`)).displayName ?? '');
    await machine.manager.startFullSync();
    return restoreFetch();
  };
  service.delay({ path: '/api/user/preferences', ms: 700, times: 4 });
  let isOver = false;
  for (let broken = -1; !isOver; broken++) {
    const counts = [await visit(EMPTY_ACCOUNT, broken)];
    // In every second round, the machine has no stored copy of the user's choice.
    if (broken % 2 === 0) stored.clear();
    counts.push(await visit(FREE_ACCOUNT, broken));
    isOver = counts.every((count) => count <= broken);
  }
  expect(await inspectCloud(service, FREE_ACCOUNT)).toMatchObject({ images: [], exports: [] });
  await visit(EMPTY_ACCOUNT, -1);
  expect((await inspectCloud(service, EMPTY_ACCOUNT)).images).toEqual(expect.arrayContaining(sent));
  expect(sent.length).toBeGreaterThan(5);

  await signInAs(machine, FREE_ACCOUNT);
  await savePrivacyChoices({ cloudSyncEnabled: true }, true);
  expect(await machine.sync()).toMatchObject({ phase: 'complete', materials: { failed: 0 }, history: { failed: 0 } });
  expect(await inspectCloud(service, FREE_ACCOUNT)).toMatchObject({
    images: ['diary 1', 'diary 2'],
    exports: ['First'],
  });
});

test('turning off cloud sync on one machine stops the uploads of another that is running', async () => {
  stubLocalStorage();
  const machine = await Device.start(service, FREE_ACCOUNT);
  await machine.importImage('first');
  expect(await machine.sync()).toMatchObject({ phase: 'complete' });
  const { client } = await inspectCloud(service);
  await client.post('/api/user/preferences', { preferenceName: 'privacy_cloud_sync', preferenceValue: 'false' });
  await copyToCloud([await machine.importImage('second')]);
  expect(await machine.sync()).toMatchObject({ phase: 'complete', materials: { skipped: 1 } });
  expect((await inspectCloud(service)).images).toEqual(['first']);
});

test('turning off cloud sync while the host renews the session stops the upload that waits for it', async () => {
  stubLocalStorage();
  const machine = await Device.start(service, FREE_ACCOUNT);
  machine.page.enter();
  const { client } = await inspectCloud(service);
  service.answerNext({ path: '/api/upload', method: 'POST', status: 401 });
  const { fetch } = globalThis;
  let renewals = 0;
  vi.stubGlobal('fetch', (async (input, options) => {
    if (String(input).endsWith('/refresh-session') && renewals++ === 0) {
      await client.post('/api/user/preferences', { preferenceName: 'privacy_cloud_sync', preferenceValue: 'false' });
    }
    return fetch(input, options);
  }) satisfies typeof fetch);
  const diary = await machine.importImage('diary');
  await copyToCloud([diary]);
  expect([renewals, (await inspectCloud(service)).images]).toEqual([1, []]);

  await savePrivacyChoices({ cloudSyncEnabled: true }, true);
  service.answerNext({ path: '/api/upload', method: 'POST', status: 401 });
  await copyToCloud([diary]);
  expect([renewals, (await inspectCloud(service)).images]).toEqual([2, ['diary']]);
});
