// The daily limit of messages to the agent.
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { DailyInteractionLimit } from '@/lib/agent/records';
import { isRecord, toNumber } from '@/lib/utils/records';

/** Reads the limit from a refused request. Returns null when the request was refused for another reason. */
export function readDailyLimitRefusal(status: number, body: unknown): DailyInteractionLimit | null {
  const isLimit = status === 429 && isRecord(body) && body.code === 'daily_interaction_limit_reached';
  return isLimit ? parseDailyLimit(body) : null;
}

function parseDailyLimit(fields: Readonly<Record<string, unknown>>): DailyInteractionLimit | null {
  const { limit, count, remaining, resetAt, timeZone } = fields;
  if (typeof limit !== 'number' || typeof resetAt !== 'number' || typeof timeZone !== 'string') return null;
  return {
    limit,
    count: typeof count === 'number' ? count : limit,
    remaining: toNumber(remaining),
    resetAt,
    timeZone,
  };
}

/** Resolves to null while there are messages left, and to undefined when the service returns an error. */
export async function fetchDailyLimit(
  expectedNamespace: StorageNamespace,
  signal: AbortSignal,
): Promise<DailyInteractionLimit | null | undefined> {
  const response = await universalFetch('/api/agent/usage', { cache: 'no-store', expectedNamespace, signal });
  if (!response.ok) return undefined;
  const body: unknown = await response.json();
  const limit = isRecord(body) && isRecord(body.dailyInteractions) ? parseDailyLimit(body.dailyInteractions) : null;
  return limit && limit.remaining <= 0 ? limit : null;
}

export interface DailyLimitTexts {
  readonly title: string;
  readonly description: string;
  readonly placeholder: string;
}

export function describeDailyLimit(limit: DailyInteractionLimit, language: string): DailyLimitTexts {
  if (language.startsWith('zh')) {
    return {
      title: `你今天的 ${limit.limit} 次 AI 对话额度已经用完了。`,
      description: `新的对话额度会在 ${formatReset(limit, 'zh-CN')} 重置。达到上限前的已生成结果仍然可以继续查看。`,
      placeholder: '今日 AI 对话额度已用完，额度重置后可以继续...',
    };
  }
  return {
    title: `You've used all ${limit.limit} AI interactions for today.`,
    description: `Your next interaction window will reset at ${formatReset(limit, 'en-US')}. Existing results in this conversation remain available to review.`,
    placeholder: "Today's AI chat limit has been reached. You can continue after reset...",
  };
}

function formatReset({ resetAt, timeZone }: DailyInteractionLimit, locale: string): string {
  try {
    return new Date(resetAt).toLocaleString(locale, {
      year: 'numeric',
      month: 'short',
      day: 'numeric',
      hour: 'numeric',
      minute: '2-digit',
      timeZoneName: 'short',
      timeZone,
    });
  } catch {
    return new Date(resetAt).toLocaleString(locale); // not every system supports every time zone
  }
}
