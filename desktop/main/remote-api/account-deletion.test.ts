import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestClient } from '@/service/testing/client';
import { openTestService } from '@/service/testing/test-service';
import { renewSafetyCopy } from '../store/repair/safety-copy';
import { createRequest, createTestRemoteApi, type TestRemoteApi } from '../testing/remote-api';
import { createTestSnapshot, removeTestStores } from '../testing/test-store';

const DELETION = createRequest('/api/user/delete', { method: 'DELETE', expectedNamespace: 'user:user_pro' });

const service = await openTestService();
let testApi: TestRemoteApi;

const createSvg = (title: string) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><title>${title}</title></svg>`);

beforeEach(async () => {
  vi.stubEnv('GLIMBRA_API_BASE_URL', service.origin);
  service.reset();
  service.signIn({ email: 'pro@glimbra.example' });
  testApi = await createTestRemoteApi();
  const { store } = testApi;
  await store.importMaterialBytes(createSvg('shared'), { fileName: 'shared.svg' }); // as a guest
  await testApi.signIn();
  for (const name of ['shared', 'secret'])
    await store.importMaterialBytes(createSvg(name), { fileName: `${name}.svg` });
  const snapshot = createTestSnapshot({ currentSourceImageUrl: 'secret-editor' });
  store.setCurrentEditorSnapshot(snapshot);
  store.createHistorySnapshot('secret export', snapshot);
  store.writeNote('user:user_pro', 'prompt', 'secret prompt');
});
afterEach(async () => {
  testApi.remoteApi.stopAuthMaintenance();
  await testApi.remoteApi.waitForPendingRemoteTasks();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  removeTestStores();
});

/** Whether any file of the application still contains the user's data. */
function hasSecrets(): boolean {
  const folder = testApi.store.userDataPath;
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.some(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes('secret'));
}

const { url: path, method } = DELETION;
const BALANCE = createRequest('/api/credits/balance');

const expectAllGone = async () => {
  expect([testApi.store.getAuthState().mode, testApi.notices]).toEqual(['unknown', []]);
  await vi.waitFor(() => expect(readdirSync(testApi.store.userDataPath)).toContain('glimbra-desktop-copy.sqlite'));
  expect(hasSecrets()).toBe(false);
  expect(testApi.store.listMaterials('user:user_pro')).toEqual([]);
  const [shared] = testApi.store.listMaterials('guest');
  expect(readFileSync(testApi.store.getMaterialAssetPath(shared?.id ?? '', 'guest') ?? '')).toEqual(
    createSvg('shared'),
  );
};

test.each([
  ['it is confirmed', () => {}],
  ['its response is lost', () => service.answerNext({ path, method, status: 0, afterEffect: true })],
  ['a gateway reports a timeout', () => service.answerNext({ path, method, status: 504, afterEffect: true })],
])('a deletion leaves only the data of other users on the disk when %s', async (_, prepare) => {
  await renewSafetyCopy(testApi.store.db, testApi.store.databasePath);
  prepare();
  expect(hasSecrets()).toBe(true);
  expect(await testApi.remoteApi.request(DELETION)).toMatchObject({ ok: true });
  await expectAllGone();
});

test('a deletion whose outcome is unknown is completed by the next request', async () => {
  service.answerNext({ path, method, status: 0, afterEffect: true });
  service.answerNext({ path: '/api/user/preferences', status: 0 });
  await expect(testApi.remoteApi.request(DELETION)).rejects.toThrow();
  expect(hasSecrets()).toBe(true);
  expect(await testApi.remoteApi.request(BALANCE)).toMatchObject({ status: 401 });
  await expectAllGone();
});

test.each([
  ['is refused', { status: 200, body: { error: 'Please cancel your plan first.' } }],
  ['never reaches the service', { status: 0 }],
])('a deletion that %s deletes no local data, even when the session ends later', async (_, response) => {
  service.answerNext({ path, method, ...response });
  const deletion = await testApi.remoteApi.request(DELETION).catch(() => null);
  expect([deletion?.status ?? 0, testApi.store.getAuthState().mode]).toEqual([response.status, 'signed-in']);

  const elsewhere = new TestClient(service.origin);
  await elsewhere.signIn();
  await elsewhere.request(method, path);
  expect(await testApi.remoteApi.request(BALANCE)).toMatchObject({ status: 401 });
  expect([testApi.store.getAuthState().mode, testApi.notices.length, hasSecrets()]).toEqual(['unknown', 1, true]);
  expect(testApi.store.listMaterials('user:user_pro')).toHaveLength(2);
});
