/** Parses answers to cards. They come from views, stored messages and the service. */
import type { AgentCardAnswer, CardMetadata } from '@/lib/agent/cards';
import { isRecord, textOrUndefined, toText } from '@/lib/utils/records';

export const SKIPPED_ANSWER = { type: 'skipped', message: 'User skipped this selection' } as const;

/** Returns null for anything that isn't an answer. */
export function normalizeCardAnswer(value: unknown): AgentCardAnswer | null {
  if (!isRecord(value)) return null;
  const { type, selected } = value;
  if (type === 'skipped' || value.skipped === true) {
    return { type: 'skipped', message: toText(value.message) || SKIPPED_ANSWER.message };
  }
  if (type === 'color' && isRecord(value.values)) return { type, values: readColors(value.values) };
  if (type === 'multiple' && Array.isArray(selected)) {
    const ids = selected.filter((id) => typeof id === 'string');
    const options = Array.isArray(value.options)
      ? value.options.flatMap(readOption)
      : ids.map((id) => ({ id, label: id }));
    return { type, selected: ids, options };
  }
  if (typeof selected !== 'string') return null;
  return { type: 'single', selected, label: textOrUndefined(value.label), ...readDetails(value) };
}

const readColors = (values: Readonly<Record<string, unknown>>): Readonly<Record<string, string>> =>
  Object.fromEntries(
    Object.entries(values).flatMap(([key, color]) => (typeof color === 'string' ? [[key, color.toUpperCase()]] : [])),
  );

function readOption(option: unknown) {
  if (!isRecord(option)) return [];
  const { id, label } = option;
  return typeof id === 'string' && typeof label === 'string' ? [{ id, label, ...readDetails(option) }] : [];
}

function readDetails({ description, metadata }: Readonly<Record<string, unknown>>) {
  const details: { description?: string; metadata?: CardMetadata } = {};
  if (typeof description === 'string') details.description = description;
  if (isRecord(metadata)) details.metadata = metadata;
  return details;
}
