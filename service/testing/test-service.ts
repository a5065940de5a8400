import { afterAll, beforeEach, expect } from 'vitest';
import { type Service, startService } from '../index';
import { TestClient } from './client';

/** For `expect.poll` because a job can take seconds on a busy machine. */
export const LONG_TIMEOUT = { timeout: 25_000 };

export interface TestImage {
  readonly id: string;
  readonly url: string;
}

/** Resolves to a job's first image once the job has completed. */
export async function finishJob(client: TestClient, { jobId }: Readonly<Record<string, unknown>>): Promise<TestImage> {
  const getJobs = async () => (await client.get(`/api/ai/jobs?jobIds=${jobId}`)).body.jobs as [{ images: TestImage[] }];
  await expect.poll(getJobs, LONG_TIMEOUT).toMatchObject([{ status: 'completed' }]);
  const [{ images }] = await getJobs();
  return images[0] ?? { id: '', url: '' };
}

/** Starts a service for all tests of a file, and resets it before each of them. */
export async function openTestService(): Promise<Service> {
  const service = await startService();
  afterAll(() => service.close());
  beforeEach(() => service.reset());
  return service;
}

export interface TestService {
  readonly service: Service;
  /** Replaced before each test. */
  readonly client: TestClient;
}

export async function openSignedInService(email?: string): Promise<TestService> {
  const service = await openTestService();
  const current = { service, client: new TestClient(service.origin) };
  beforeEach(async () => {
    current.client = new TestClient(service.origin);
    await current.client.signIn(email);
  });
  return current;
}
