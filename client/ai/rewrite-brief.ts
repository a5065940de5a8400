import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { type DesignBrief, isDesignBriefDescription } from '@/lib/ai/design-brief';
import { isRecord } from '@/lib/utils/records';

export type RewriteRefusal = 'failed' | 'limited' | 'unavailable';

export type RewriteOutcome = { readonly description: string } | { readonly refusal: RewriteRefusal | 'signed-out' };

const REFUSALS: Readonly<Record<number, RewriteRefusal | 'signed-out'>> = {
  401: 'signed-out',
  429: 'limited',
  503: 'unavailable',
};

/** Requests a better description. Rejects when there is no response, or no readable one. */
export async function rewriteBrief(brief: DesignBrief, signal: AbortSignal): Promise<RewriteOutcome> {
  const response = await fetchJsonWithChecksum('/api/ai/rewrite', { method: 'POST', body: brief, signal });
  if (!response.ok) return { refusal: REFUSALS[response.status] ?? 'failed' };
  const body: unknown = await response.json();
  const description = isRecord(body) ? body.description : undefined;
  return isDesignBriefDescription(description) ? { description } : { refusal: 'failed' };
}
