// Options may name colours in their texts, such as "Ocean {#0EA5E9}". Views show them as swatches beside the text.
import type { AgentCardOption } from '@/lib/agent/cards';

const MARKER = /\{(#(?:[0-9a-f]{8}|[0-9a-f]{6}))\}/gi;

export interface MarkedText {
  readonly text: string;
  /** In upper case, without duplicates. */
  readonly colors: readonly string[];
}

export function extractColorMarkers(text: string | undefined): MarkedText {
  if (!text) return { text: '', colors: [] };
  const colors = Array.from(text.matchAll(MARKER), ([, color = '']) => color.toUpperCase());
  return { text: text.replace(MARKER, ' ').replace(/\s+/g, ' ').trim(), colors: [...new Set(colors)] };
}

export interface SwatchedOption {
  /** May be empty. */
  readonly label: string;
  readonly description?: string;
  readonly colors: readonly string[];
}

export function withColorSwatches(option: Pick<AgentCardOption, 'label' | 'description' | 'colors'>): SwatchedOption {
  const label = extractColorMarkers(option.label);
  const description = extractColorMarkers(option.description);
  const own = (option.colors ?? []).map((color) => color.toUpperCase());
  return {
    label: label.text,
    description: description.text || undefined,
    colors: [...new Set([...own, ...label.colors, ...description.colors])],
  };
}
