// Makes the service misbehave on request: other answers, slow ones, none at all.
import { setTimeout as sleep } from 'node:timers/promises';
import { Reply } from './call';

export interface PlannedAnswer {
  readonly path: string;
  readonly method?: string;
  /** 0 cuts the connection. */
  readonly status: number;
  /** A text is sent as it stands, all else as JSON. */
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, string>>;
  readonly times?: number;
}

export interface PlannedDelay {
  readonly path: string;
  readonly ms: number;
  readonly times?: number;
}

interface Plan<Item> {
  readonly item: Item;
  left: number;
}

export class Interference {
  private answers: Plan<PlannedAnswer>[] = [];
  private delays: Plan<PlannedDelay>[] = [];

  clear(): void {
    this.answers = [];
    this.delays = [];
  }

  answerNext(answer: PlannedAnswer): void {
    this.answers.push({ item: answer, left: answer.times ?? 1 });
  }

  delay(delay: PlannedDelay): void {
    this.delays.push({ item: delay, left: delay.times ?? 1 });
  }

  async wait(path: string): Promise<void> {
    const delay = take(this.delays, (item) => item.path === path);
    if (delay) await sleep(delay.ms);
  }

  /** The answer that was planned for this request, or "cut". */
  answer(method: string, path: string): Reply | 'cut' | null {
    const planned = take(this.answers, (item) => item.path === path && (item.method ?? method) === method);
    if (!planned) return null;
    if (planned.status === 0) return 'cut';
    const { body = {}, headers = {}, status } = planned;
    const isText = typeof body === 'string';
    return new Reply(
      isText ? body : JSON.stringify(body),
      { 'Content-Type': isText ? 'text/plain; charset=utf-8' : 'application/json', ...headers },
      status,
    );
  }
}

function take<Item>(plans: Plan<Item>[], fits: (item: Item) => boolean): Item | null {
  const plan = plans.find(({ item, left }) => left > 0 && fits(item));
  if (!plan) return null;
  plan.left -= 1;
  return plan.item;
}
