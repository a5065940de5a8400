import type { GenerationMeta } from '@/desktop/shared/materials';
import { normalizeGenerationMeta } from '@/lib/ai/stored-generation-meta';
import { parseStored } from './stored-json';

export const readGenerationMeta = (stored: string | null): GenerationMeta | null =>
  normalizeGenerationMeta(parseStored(stored));

export function writeGenerationMeta(value: unknown): string | null {
  const meta = normalizeGenerationMeta(value);
  return meta && JSON.stringify(meta);
}
