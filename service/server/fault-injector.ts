// Simulates failures of the service: other responses, delays, and cut connections.
import { setTimeout as sleep } from 'node:timers/promises';
import { Reply } from './call';

export interface PlannedResponse {
  readonly path: string;
  readonly method?: string;
  /** The HTTP status, or 0 to cut the connection. */
  readonly status: number;
  /** A string is sent as plain text, any other value as JSON. */
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, string>>;
  readonly times?: number;
  /** The request takes effect as usual, and only its response is replaced by this one. */
  readonly afterEffect?: boolean;
}

export interface PlannedDelay {
  readonly path: string;
  readonly method?: string;
  readonly ms: number;
  readonly times?: number;
}

interface ResponseOverride {
  readonly reply: Reply | 'cut';
  readonly afterEffect: boolean;
}

interface Plan<Item> {
  readonly item: Item;
  left: number;
}

export class FaultInjector {
  private responses: Plan<PlannedResponse>[] = [];
  private delays: Plan<PlannedDelay>[] = [];

  clear(): void {
    this.responses = [];
    this.delays = [];
  }

  answerNext(response: PlannedResponse): void {
    this.responses.push({ item: response, left: response.times ?? 1 });
  }

  delay(delay: PlannedDelay): void {
    this.delays.push({ item: delay, left: delay.times ?? 1 });
  }

  async wait(method: string, path: string): Promise<void> {
    const delay = take(this.delays, (item) => item.path === path && (item.method ?? method) === method);
    if (delay) await sleep(delay.ms);
  }

  takeResponse(method: string, path: string): ResponseOverride | null {
    const planned = take(this.responses, (item) => item.path === path && (item.method ?? method) === method);
    if (!planned) return null;
    return { reply: planned.status === 0 ? 'cut' : toReply(planned), afterEffect: planned.afterEffect ?? false };
  }
}

function toReply({ body = {}, headers = {}, status }: PlannedResponse): Reply {
  const isText = typeof body === 'string';
  const type = isText ? 'text/plain; charset=utf-8' : 'application/json';
  return new Reply(isText ? body : JSON.stringify(body), { 'Content-Type': type, ...headers }, status);
}

function take<Item>(plans: Plan<Item>[], matches: (item: Item) => boolean): Item | null {
  const plan = plans.find(({ item, left }) => left > 0 && matches(item));
  if (!plan) return null;
  plan.left -= 1;
  return plan.item;
}
