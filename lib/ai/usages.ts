import type { UsageCategory } from '@/config/ai/usage-category';
import { USAGE_CATEGORIES } from '@/config/ai/usages';

export const usageById: ReadonlyMap<string, UsageCategory> = new Map(
  USAGE_CATEGORIES.map((usage) => [usage.id, usage]),
);

/** Synonyms in lower case → the id of their usage. */
export const usageAliases: ReadonlyMap<string, string> = new Map([
  ['application', 'app'],
  ['ios app', 'app'],
  ['android app', 'app'],
  ['macos app', 'app'],
  ['desktop app', 'app'],
  ['favicon', 'website'],
  ['pwa', 'website'],
  ['logo', 'organization'],
  ['company', 'organization'],
  ['brand', 'organization'],
]);

/** Finds a usage by its id, label or synonym and returns its id. */
export function normalizeUsageId(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const name = value.trim().toLowerCase();
  return findNamed(USAGE_CATEGORIES, name) ?? usageAliases.get(name) ?? null;
}

/** Finds a sub-usage of the given usage by its id or label and returns its id. */
export function normalizeSubUsageId(value: unknown, usageId: string | null | undefined): string | null {
  if (typeof value !== 'string' || !usageId) return null;
  return findNamed(usageById.get(usageId)?.subCategories ?? [], value.trim().toLowerCase()) ?? null;
}

function findNamed(
  entries: readonly { readonly id: string; readonly label: string }[],
  name: string,
): string | undefined {
  return entries.find(({ id, label }) => id === name || label.toLowerCase() === name)?.id;
}
