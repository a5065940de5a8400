// Streams server-sent events during a turn, and detects when the client disconnects.
import { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

const WAIT_MS = 15_000;

export class EventStream {
  readonly body = new Readable({ read() {} });
  private readonly leaving = new AbortController();
  private readonly waiting: NodeJS.Timeout;

  constructor() {
    // Without regular data, clients would assume that the connection is dead.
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

  /** Resolves early when the client disconnects. */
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
