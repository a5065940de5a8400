// Sends requests as the application's host does: with a device, a cookie, and the same headers.
import { isRecord } from '@/lib/utils/records';

export interface TestAnswer {
  readonly status: number;
  readonly headers: Headers;
  // Untyped because tests compare whole responses or read single fields by name.
  readonly body: Readonly<Record<string, unknown>>;
}

export class TestClient {
  cookie = '';
  deviceId = '';
  credential = '';

  constructor(
    readonly origin: string,
    readonly version = '1.0.0',
  ) {}

  async ask(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<TestAnswer> {
    const response = await this.fetch(method, path, body, headers);
    const text = await response.text();
    const answer: unknown = response.headers.get('content-type')?.includes('json') ? JSON.parse(text) : { text };
    return { status: response.status, headers: response.headers, body: isRecord(answer) ? answer : { answer } };
  }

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
    if (cookie) this.cookie = cookie.split(';')[0] ?? '';
    return response;
  }

  get = (path: string) => this.ask('GET', path);
  post = (path: string, body?: unknown) => this.ask('POST', path, body);

  /** Signs in as the application does, including the step that the user takes in the browser. */
  async signIn(email = 'pro@glimbra.example'): Promise<TestAnswer> {
    const device = { deviceName: 'host (linux)', platform: 'linux' };
    const { body: intent } = await this.post('/api/auth/desktop/login-intent', device);
    await this.post('/api/auth/desktop/complete-login-intent', { ...intent, email });
    const answer = await this.post('/api/auth/desktop/register-device-from-intent', {
      ...intent,
      ...device,
      deviceFingerprint: 'idf_test',
    });
    const { deviceCredential } = answer.body;
    if (!isRecord(deviceCredential)) throw new Error(`Not signed in: ${JSON.stringify(answer.body)}`);
    this.deviceId = String(deviceCredential.deviceId);
    this.credential = String(deviceCredential.credential);
    return answer;
  }
}
