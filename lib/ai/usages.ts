import type { UsageCategory } from '@/config/ai/usage-category';
import { USAGE_CATEGORIES } from '@/config/ai/usages';

export const usageById: ReadonlyMap<string, UsageCategory> = new Map(
  USAGE_CATEGORIES.map((usage) => [usage.id, usage]),
);

/** Other words for a usage, in lower case, to its id. */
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

/** The usage that an agent or a user names by id, label or another word. */
export function normalizeUsageId(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const name = value.trim().toLowerCase();
  return findNamed(USAGE_CATEGORIES, name) ?? usageAliases.get(name) ?? null;
}

/** The sub-usage, by id or label, among those of one usage. */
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
