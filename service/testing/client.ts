// Sends requests as the application's host does: with a device, a cookie, and the same headers.
import { isRecord } from '@/lib/utils/records';

export interface TestResponse {
  readonly status: number;
  readonly headers: Headers;
  // Untyped because tests compare whole responses or read single fields by name.
  readonly body: Readonly<Record<string, unknown>>;
}

export class TestClient {
  /**
   * Empty until a response sets a cookie. Until then, requests carry neither a cookie nor the
   * device id.
   */
  cookie = '';
  deviceId = '';
  credential = '';

  constructor(
    readonly origin: string,
    readonly version = '1.0.0',
  ) {}

  async request(
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<TestResponse> {
    const response = await this.fetch(method, path, body, headers);
    const text = await response.text();
    // The body always becomes a record: plain text turns into `{ text }`, and a JSON value such as
    // 5 into `{ value: 5 }`. An empty reply without a JSON type gives an empty `text`.
    const value: unknown = response.headers.get('content-type')?.includes('json') ? JSON.parse(text) : { text };
    return { status: response.status, headers: response.headers, body: isRecord(value) ? value : { value } };
  }

  /**
   * Returns the raw response, for callers that don't want the body read. For a form, the content
   * type is left to the global `fetch`, which must add the boundary. The caller's headers come
   * last and replace a default of the same spelling.
   */
  async fetch(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Response> {
    const isForm = body instanceof FormData;
    const response = await fetch(this.origin + path, {
      method,
      headers: {
        'User-Agent': `GlimbraDesktop/${this.version}`,
        Origin: this.origin,
        ...(body !== undefined && !isForm && { 'Content-Type': 'application/json' }),
        ...(this.cookie && { Cookie: this.cookie, 'X-Glimbra-Desktop-Device-Id': this.deviceId }),
        ...headers,
      },
      body: isForm ? body : body === undefined ? undefined : JSON.stringify(body),
    });
    const cookie = response.headers.get('set-cookie');
    // Keeps only the name and value: "a=1; Path=/" becomes "a=1". A response without a cookie
    // leaves the current one in place.
    if (cookie) this.cookie = cookie.split(';')[0] ?? '';
    return response;
  }

  /**
   * Arrow functions keep `this`, so they can be passed on without the client.
   */
  get = (path: string) => this.request('GET', path);
  post = (path: string, body?: unknown) => this.request('POST', path, body);

  /** Signs in as the application does, including the step that the user takes in the browser. */
  async signIn(email = 'pro@glimbra.example'): Promise<TestResponse> {
    const device = { deviceName: 'host (linux)', platform: 'linux' };
    // The whole reply is sent back in the next two requests, so this code needn't know its fields.
    const { body: intent } = await this.post('/api/auth/desktop/login-intent', device);
    await this.post('/api/auth/desktop/complete-login-intent', { ...intent, email });
    const response = await this.post('/api/auth/desktop/register-device-from-intent', {
      ...intent,
      ...device,
      deviceFingerprint: 'idf_test',
    });
    const { deviceCredential } = response.body;
    // The status isn't checked; a missing credential is what counts as failure. Throwing here
    // shows the service's answer at once, instead of a puzzling refusal later in the test.
    if (!isRecord(deviceCredential)) throw new Error(`Not signed in: ${JSON.stringify(response.body)}`);
    this.deviceId = String(deviceCredential.deviceId);
    this.credential = String(deviceCredential.credential);
    return response;
  }
}
