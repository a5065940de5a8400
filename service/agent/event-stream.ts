// Sends events one by one while a turn goes on, and notices when nobody listens any more.
import { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

const WAIT_MS = 15_000;

export class EventStream {
  readonly body = new Readable({ read() {} });
  private readonly leaving = new AbortController();
  private readonly waiting: NodeJS.Timeout;

  constructor() {
    // Something has to come now and then, or the connection is taken for dead.
    this.waiting = setInterval(() => this.write(': wait\n'), WAIT_MS);
    this.body.once('close', () => {
      clearInterval(this.waiting);
      this.leaving.abort();
    });
  }

  get isOpen(): boolean {
    return !this.leaving.signal.aborted;
  }

  send(event: object | '[DONE]'): void {
    this.write(`data: ${event === '[DONE]' ? event : JSON.stringify(event)}\n\n`);
  }

  /** Ends early when the client leaves. */
  async pause(ms: number): Promise<void> {
    await sleep(ms, undefined, { signal: this.leaving.signal }).catch(() => {});
  }

  end(): void {
    clearInterval(this.waiting);
    this.body.push(null);
  }

  private write(text: string): void {
    if (this.isOpen) this.body.push(text);
  }
}
