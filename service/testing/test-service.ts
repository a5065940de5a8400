// One service for a test file, as new for each test, with somebody signed in.
import { afterAll, beforeAll, beforeEach } from 'vitest';
import { type Service, startService } from '../index';
import { TestClient } from './client';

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
