// The tokens that grant access to the agent, and the daily limit of interactions.
import { createUniqueId } from '@/lib/utils/random-token';
import { DAY_MS } from './clock';

const TOKEN_LIFE_MS = 15 * 60 * 1000;
const DAILY_LIMIT = 100;

export class AgentTokens {
  private readonly tokens = new Map<string, { readonly account: object; readonly expiresAt: number }>();

  create(account: object): string {
    const token = createUniqueId();
    this.tokens.set(token, { account, expiresAt: Date.now() + TOKEN_LIFE_MS });
    return token;
  }

  isValid(account: object, token: string): boolean {
    const known = this.tokens.get(token);
    return known?.account === account && known.expiresAt > Date.now();
  }

  expire(): void {
    this.tokens.clear();
  }
}

/** Counts interactions per day. Days end at midnight UTC. */
export class DailyInteractions {
  private day = 0;
  private count = 0;
  private limit = DAILY_LIMIT;

  get usage() {
    const today = Math.floor(Date.now() / DAY_MS);
    if (today !== this.day) {
      this.day = today;
      this.count = 0;
    }
    return {
      limit: this.limit,
      count: this.count,
      remaining: this.limit - this.count,
      resetAt: (today + 1) * DAY_MS,
      timeZone: 'UTC',
    };
  }

  add(): void {
    this.count = this.usage.count + 1;
  }

  setRemaining(remaining: number): void {
    this.limit = Math.max(this.limit, remaining);
    this.count = this.usage.limit - remaining;
  }
}
