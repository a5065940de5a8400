/** Converts a tool call that asks the user something into a card. */
import type { AgentCard, AgentCardAnswer, AgentCardOption, AgentColorField, CardChoice } from '@/lib/agent/cards';
import type { AgentToolCall } from '@/lib/agent/records';
import { isRecord, numberOrUndefined, textOrUndefined, toText } from '@/lib/utils/records';
import { getCardType } from '../tools/tool-kinds';
import { withColorSwatches } from './color-markers';

export function toAgentCard({ id, name, arguments: args }: AgentToolCall): AgentCard {
  const type = getCardType(name);
  const question = toText(args.question) || (type === 'payment' && textOrUndefined(args.reason)) || '';
  return {
    type,
    id,
    question,
    options: readEach(toOptionRecords(args.options), readOption),
    selectionMode: args.selectionMode === 'multiple' ? 'multiple' : 'single',
    minSelections: numberOrUndefined(args.minSelections),
    maxSelections: numberOrUndefined(args.maxSelections),
    allowSkip: typeof args.allowSkip === 'boolean' ? args.allowSkip : true,
    layout: args.layout === 'grid' ? 'grid' : 'list',
    colorFields: readEach(args.fields, readColorField),
  };
}

/** Adds the option's label, description and metadata to the chosen id. */
export function toCardAnswer(call: AgentToolCall, choice: CardChoice): AgentCardAnswer {
  if (typeof choice !== 'string') return choice;
  const option = toAgentCard(call).options.find(({ id }) => id === choice);
  if (!option) return { type: 'single', selected: choice, label: choice };
  const { label, description } = withColorSwatches(option);
  return {
    type: 'single',
    selected: choice,
    label: label || choice,
    ...(description && { description }),
    ...(option.metadata && { metadata: option.metadata }),
  };
}

type Fields = Readonly<Record<string, unknown>>;

const readEach = <Entry>(list: unknown, read: (fields: Fields) => Entry | null): readonly Entry[] =>
  Array.isArray(list) ? list.flatMap((entry) => (isRecord(entry) ? (read(entry) ?? []) : [])) : [];

/** Models also write options as plain strings and numbers. */
const toOptionRecords = (options: unknown): unknown =>
  Array.isArray(options)
    ? options.map((option) => (typeof option === 'object' ? option : { label: String(option) }))
    : options;

function readOption({ label, description, preview, colors, metadata, ...rest }: Fields): AgentCardOption | null {
  const id = toText(rest.id) || textOrUndefined(label);
  if (!id) return null;
  return {
    id,
    label: toText(label),
    description: textOrUndefined(description),
    preview: textOrUndefined(preview),
    colors: Array.isArray(colors) ? colors.filter((color) => typeof color === 'string') : [],
    metadata: isRecord(metadata) ? metadata : undefined,
  };
}

function readColorField({ key, label, description, defaultColor, allowAlpha }: Fields): AgentColorField | null {
  if (typeof key !== 'string' || !key) return null;
  return {
    key,
    label: toText(label) || key,
    description: textOrUndefined(description),
    defaultColor: toText(defaultColor),
    allowAlpha: allowAlpha === true,
  };
}
