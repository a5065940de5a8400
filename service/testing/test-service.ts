// One service for a test file, as new for each test, with somebody signed in.
import { afterAll, beforeAll, beforeEach, expect } from 'vitest';
import { type Service, startService } from '../index';
import { TestClient } from './client';

/** For `expect.poll`: on a busy machine, a picture can take seconds. */
export const PATIENTLY = { timeout: 25_000 };

export interface TestImage {
  readonly id: string;
  readonly url: string;
}

/** Waits until a job is done, and gives its first image. */
export async function finishJob(client: TestClient, { jobId }: Readonly<Record<string, unknown>>): Promise<TestImage> {
  const ask = async () => (await client.get(`/api/ai/jobs?jobIds=${jobId}`)).body.jobs as [{ images: TestImage[] }];
  await expect.poll(ask, PATIENTLY).toMatchObject([{ status: 'completed' }]);
  const [{ images }] = await ask();
  return images[0] ?? { id: '', url: '' };
}

export interface TestService {
  readonly service: Service;
  readonly client: TestClient;
}

/** The fields are set anew before each test. */
export function useTestService(email?: string): TestService {
  const current: { service?: Service; client?: TestClient } = {};
  beforeAll(async () => {
    current.service = await startService();
  });
  afterAll(() => current.service?.close());
  beforeEach(async () => {
    current.service?.reset();
    current.client = new TestClient(current.service?.origin ?? '');
    await current.client.signIn(email);
  });
  return {
    get service() {
      if (!current.service) throw new Error('The service has not started.');
      return current.service;
    },
    get client() {
      if (!current.client) throw new Error('Nobody has signed in.');
      return current.client;
    },
  };
}
