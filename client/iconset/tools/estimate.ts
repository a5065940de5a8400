/** Estimates costs before anything is spent: a paid tool returns its estimate unless it is told to go on. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { parseAiModelCatalog } from '@/lib/ai/parse-model-catalog';
import { isRecraftSvgModel } from '@/lib/ai/svg-models';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { isIconSetModel } from '@/lib/icon-set/icon-set-models';
import {
  countIconSetSheets,
  DEFAULT_ICON_SET_MODEL,
  DEFAULT_ICON_SET_SVG_MODEL,
  type IconSetSpec,
} from '@/lib/icon-set/icon-set-spec';
import { readIconSetAnswer } from '../icon-set-response';
import { PriceIncreasedError } from '../problem';
import type { ToolArguments } from './context';

export interface IconSetCostEstimate {
  readonly model: string;
  readonly sheets: number;
  /** In hundredths of a credit, like `totalCredits`. */
  readonly creditsPerSheet: number;
  readonly totalCredits: number;
  readonly displayCredits: number;
}

export async function estimateIconSetCost(
  wantedModel: unknown,
  spec: IconSetSpec,
  signal: AbortSignal,
): Promise<IconSetCostEstimate> {
  const isSvg = spec.outputFormat === 'svg';
  const model = wantedModel || (isSvg ? DEFAULT_ICON_SET_SVG_MODEL : DEFAULT_ICON_SET_MODEL);
  if (!isIconSetModel(model)) throw new Error('Choose GPT Image 2.6 or Recraft SVG');
  if (isSvg && !isRecraftSvgModel(model)) throw new Error('Native SVG generation requires a Recraft SVG model');
  const body = await readIconSetAnswer(await universalFetch('/api/ai/models', { signal }));
  signal.throwIfAborted();
  const offer = parseAiModelCatalog(body).generation?.find(({ id }) => id === model);
  if (!offer) throw new Error('Model unavailable');
  const creditsPerSheet = costMultiplierToCreditUnits(offer.costMultiplier);
  const sheets = countIconSetSheets(spec);
  const totalCredits = creditsPerSheet * sheets;
  return { model, sheets, creditsPerSheet, totalCredits, displayCredits: totalCredits / 100 };
}

/** Requires the caller to limit the costs, and to give an id that keeps a repeated call from paying twice. */
export function requireIconSetBudget({ maxCredits, requestId }: ToolArguments, { totalCredits }: IconSetCostEstimate) {
  if (!Number.isSafeInteger(maxCredits) || Number(maxCredits) < totalCredits) {
    throw new PriceIncreasedError(totalCredits);
  }
  if (typeof requestId !== 'string' || !/^[\w-]{1,80}$/.test(requestId)) {
    throw new Error('Provide a stable requestId to prevent duplicate charges');
  }
  return { maxCredits: totalCredits, requestId };
}

export function checkIconSetReferenceImages(value: unknown): readonly string[] | undefined {
  if (value === undefined) return undefined;
  const isUrl = (url: unknown) => typeof url === 'string' && url !== '' && url.length <= 2048;
  if (!Array.isArray(value) || value.length > 8 || !value.every(isUrl)) {
    throw new Error('Use up to eight owned reference image URLs');
  }
  return value;
}

/** Models that draw SVG support no other format. */
export function pickOutputFormat(model: unknown, wanted: unknown): unknown {
  return typeof model === 'string' && isRecraftSvgModel(model) ? 'svg' : wanted;
}
