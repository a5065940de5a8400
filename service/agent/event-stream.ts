// Streams server-sent events during a turn, and detects when the client disconnects.
import { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

const KEEP_ALIVE_MS = 15_000;

export class EventStream {
  readonly body = new Readable({ read() {} });
  private readonly disconnect = new AbortController();
  private readonly keepAlive: NodeJS.Timeout;

  constructor() {
    // Without regular data, clients would assume that the connection is dead.
    this.keepAlive = setInterval(() => this.write(': wait\n'), KEEP_ALIVE_MS);
    this.body.once('close', () => {
      clearInterval(this.keepAlive);
      this.disconnect.abort();
    });
  }

  get isOpen(): boolean {
    return !this.disconnect.signal.aborted;
  }

  send(event: object | '[DONE]'): void {
    this.write(`data: ${event === '[DONE]' ? event : JSON.stringify(event)}\n\n`);
  }

  /** Resolves early when the client disconnects. */
  async pause(ms: number): Promise<void> {
    await sleep(ms, undefined, { signal: this.disconnect.signal }).catch(() => {});
  }

  end(): void {
    clearInterval(this.keepAlive);
    this.body.push(null);
  }

  private write(text: string): void {
    if (this.isOpen) this.body.push(text);
  }
}
