// Instead of calling a tool, the agent may write a card into its text, as a fenced block of JSON. Models write such
// blocks in many ways, so the parser is lenient.
import type {
  AgentCard,
  AgentCardAnswer,
  AgentCardOption,
  AgentCardType,
  AgentColorField,
  CardChoice,
} from '@/lib/agent/cards';
import type { AgentMessage } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';
import { normalizeCardAnswer } from './card-answer';
import { withColorSwatches } from './color-markers';

export interface TextWithCard {
  /** The whole text when it holds no card. */
  readonly textBefore: string;
  readonly card: AgentCard | null;
  readonly textAfter: string;
  readonly hasCard: boolean;
}

const FENCE = '```';
/** Searched in this order, ignoring case. */
const CARD_FENCES = [
  { opener: `${FENCE}card`, isExplicit: true },
  { opener: `${FENCE}json`, isExplicit: false },
] as const;

const INLINE_SOURCE = 'inline_assistant_card';

const ALIASES: readonly (readonly [AgentCardType, string])[] = [
  [
    'question',
    'question style style_select styleselection style_selection styles usage usageselection usage_selection platform ' +
      'platform_selection export export_confirm exportconfirmation export_confirmation generic_question generic custom ' +
      'choice choices selection select concept concepts direction directions motif motif_select pattern pattern_select',
  ],
  ['color', 'color color_picker colorpicker'],
  ['payment', 'payment pay credits topup'],
];
const TYPE_BY_NAME: ReadonlyMap<string, AgentCardType> = new Map(
  ALIASES.flatMap(([type, names]) => names.split(' ').map((name) => [name, type] as const)),
);

type Fields = Readonly<Record<string, unknown>>;

export function parseInlineCard(text: string): TextWithCard {
  const block = findBlock(text);
  const card = block && readCard(block.content, block.isExplicit);
  if (!card) return { textBefore: text, card: null, textAfter: '', hasCard: false };
  return { textBefore: block.before.trim(), card, textAfter: block.after.trim(), hasCard: true };
}

function findBlock(text: string) {
  const lowerCase = toLowerCaseInPlace(text);
  for (const { opener, isExplicit } of CARD_FENCES) {
    const start = lowerCase.indexOf(opener);
    const contentStart = start + opener.length;
    const end = start < 0 ? -1 : text.indexOf(FENCE, contentStart);
    if (end < 0) continue;
    return {
      isExplicit,
      content: text.slice(contentStart, end).trim(),
      before: text.slice(0, start),
      after: text.slice(end + FENCE.length),
    };
  }
  return null;
}

/** Changes only A to Z: some other letters change their length, which would shift the positions after them. */
const toLowerCaseInPlace = (text: string) => text.replace(/[A-Z]+/g, (letters) => letters.toLowerCase());

function readCard(content: string, isExplicit: boolean): AgentCard | null {
  const fields = readJson(content);
  if (!isRecord(fields) || (!isExplicit && !looksLikeCard(fields))) return null;
  const type = readType(fields.type);
  const options = (readOptions(fields) ?? []).flatMap(readOption);
  const colorFields = Array.isArray(fields.fields) ? fields.fields.flatMap(readColorField) : [];
  if (type === 'question' && options.length === 0) return null;
  if (type === 'color' && colorFields.length === 0) return null;
  const allowSkip = firstOf(fields, 'allowSkip', 'allow_skip', 'skippable', 'optional');
  const layout = firstOf(fields, 'layout', 'display', 'view');
  return {
    type,
    id: typeof fields.id === 'string' && fields.id.trim() ? fields.id : `card-${hashContent(content)}`,
    question: readQuestion(fields) ?? 'Please select an option:',
    options,
    selectionMode: fields.selectionMode === 'multiple' || fields.selection_mode === 'multiple' ? 'multiple' : 'single',
    ...readNumber('minSelections', firstOf(fields, 'minSelections', 'min_selections')),
    ...readNumber('maxSelections', firstOf(fields, 'maxSelections', 'max_selections')),
    allowSkip: typeof allowSkip === 'boolean' ? allowSkip : true,
    layout: layout === 'grid' || layout === 'cards' || layout === 'visual' ? 'grid' : 'list',
    ...(colorFields.length > 0 && { colorFields }),
    ...(isRecord(fields.metadata) && { metadata: fields.metadata }),
  };
}

function readJson(content: string): unknown {
  try {
    return JSON.parse(content);
  } catch {
    try {
      return JSON.parse(tidyJson(content));
    } catch (error) {
      console.error('[CardParser] Failed to parse card JSON:', error);
      return null;
    }
  }
}

function tidyJson(content: string): string {
  const [start, end] = [content.indexOf('{'), content.lastIndexOf('}')];
  return (start >= 0 && end > start ? content.slice(start, end + 1) : content)
    .replace(/,(\s*[}\]])/g, '$1')
    .replaceAll("'", '"')
    .replace(/([{,]\s*)([A-Za-z_]\w*)(\s*:)/g, '$1"$2"$3');
}

function looksLikeCard(fields: Fields): boolean {
  const name = typeof fields.type === 'string' ? fields.type.trim().toLowerCase() : '';
  if (TYPE_BY_NAME.has(name) || soundsLikePayment(name)) return true;
  return readQuestion(fields) !== undefined && (readOptions(fields) !== null || Array.isArray(fields.fields));
}

function readType(type: unknown): AgentCardType {
  if (typeof type !== 'string') return 'question';
  const name = type.trim().toLowerCase();
  return TYPE_BY_NAME.get(name) ?? (soundsLikePayment(name) ? 'payment' : 'question');
}

const soundsLikePayment = (name: string) => name.includes('pay') || name.includes('credit');

const readQuestion = ({ question, title, prompt, text, message }: Fields): string | undefined =>
  [question, title, prompt, text, message].find(
    (value): value is string => typeof value === 'string' && value.trim() !== '',
  );

function readOptions(fields: Fields): readonly unknown[] | null {
  const options = firstOf(fields, 'options', 'choices', 'items', 'list');
  return Array.isArray(options) ? options : null;
}

function readOption(option: unknown, index: number): readonly AgentCardOption[] {
  if (!isRecord(option)) return [];
  const id = String(firstOf(option, 'id', 'value', 'key', 'name') ?? `option-${index}`);
  const description = firstOf(option, 'description', 'desc', 'subtitle', 'detail', 'info');
  const preview = firstOf(option, 'preview', 'image', 'imageUrl', 'img', 'thumbnail');
  const colors = firstOf(option, 'colors', 'color', 'swatches', 'palette');
  return [
    {
      id,
      label: String(firstOf(option, 'label', 'title', 'text', 'name', 'display') ?? id),
      ...(typeof description === 'string' && { description }),
      ...(typeof preview === 'string' && { preview }),
      ...(colors !== undefined && { colors: [colors].flat().filter((color) => typeof color === 'string') }),
      ...(isRecord(option.metadata) && { metadata: option.metadata }),
    },
  ];
}

function readColorField(field: unknown): readonly AgentColorField[] {
  if (!isRecord(field)) return [];
  const { key, label, defaultColor, description } = field;
  if (typeof key !== 'string' || typeof label !== 'string' || typeof defaultColor !== 'string') return [];
  const allowAlpha = field.allowAlpha === true;
  return [{ key, label, defaultColor, allowAlpha, ...(typeof description === 'string' && { description }) }];
}

/** Returns the value of the first of the names that has one. */
function firstOf(fields: Fields, ...names: readonly string[]): unknown {
  const name = names.find((key) => Object.hasOwn(fields, key) && fields[key] !== null);
  return name === undefined ? undefined : fields[name];
}

const readNumber = <Name extends string>(name: Name, value: unknown) =>
  (typeof value === 'number' ? { [name]: value } : {}) as { readonly [Key in Name]?: number };

/** Derives a card's id from its block, so that it stays the same each time the block is parsed. */
function hashContent(content: string): string {
  let hash = 0;
  for (let index = 0; index < content.length; index++) hash = (Math.imul(31, hash) + content.charCodeAt(index)) >>> 0;
  return hash.toString(36);
}

export const markInlineCard = (card: AgentCard): AgentCard => ({
  ...card,
  metadata: { ...card.metadata, source: INLINE_SOURCE },
});

export const isInlineCard = (card: AgentCard): boolean => card.metadata?.source === INLINE_SOURCE;

/** Returns the latest card in the assistant messages at the end of the conversation. */
export function findLatestInlineCard(messages: readonly AgentMessage[]): AgentCard | null {
  for (const { role, content } of messages.toReversed()) {
    if (role !== 'assistant') return null;
    const { card } = parseInlineCard(content);
    if (card) return markInlineCard(card);
  }
  return null;
}

const SKIP_TEXT = "I'd like to skip this selection.";

/** An answer to an inline card is sent as a user message. */
export const formatCardResponseText = (card: AgentCard, choice: CardChoice): string =>
  `Card response [${card.id}]: ${describeChoice(card, choice)}`;

export const formatCardSkipText = (card: AgentCard): string => `Card response [${card.id}]: ${SKIP_TEXT}`;

function describeChoice(card: AgentCard, choice: CardChoice): string {
  if (typeof choice === 'string') {
    const option = card.options.find(({ id }) => id === choice);
    return `I selected: ${(option && withColorSwatches(option).label) || choice} (${choice})`;
  }
  const answer = normalizeCardAnswer(choice);
  return answer ? describeAnswer(answer) : `I shared an update for "${card.question || 'this choice'}".`;
}

function describeAnswer(answer: AgentCardAnswer): string {
  switch (answer.type) {
    case 'single':
      return `${answer.label || answer.selected} (${answer.selected})`;
    case 'multiple':
      return answer.options.map(({ id, label }) => `${label} (${id})`).join(', ');
    case 'color':
      return Object.entries(answer.values)
        .map(([key, value]) => `${key} ${value}`)
        .join(', ');
    default:
      return SKIP_TEXT;
  }
}
