// The input schemas of the tools that ask the user.
import type { ToolSchema } from '@/lib/icon-set/tool-definitions';
import { flag, list, number, oneOf, record, text } from '@/lib/utils/tool-schema';
import type { ToolInput } from './tool-input';

const closed = (schema: ToolSchema): ToolSchema => ({ ...schema, additionalProperties: false });
const countOf = (items: ToolSchema, minItems: number, maxItems: number): ToolSchema => ({
  ...list(items),
  minItems,
  maxItems,
});

const allowSkip = flag('Default: true.');
const workspace = oneOf(['app-icon', 'iconset']);
const question = text();

const option = closed(
  record(
    {
      id: text(),
      label: text('May contain colors such as {#FF4D4F}, which are shown as swatches.'),
      description: text('May contain colors too.'),
      preview: text('Image URL.'),
      colors: list(text()),
      metadata: { type: 'object', additionalProperties: true, description: 'Returned with the chosen option.' },
    },
    undefined,
    ['id', 'label'],
  ),
);

const colorField = closed(
  record(
    {
      key: text("The color's key in the result."),
      label: text(),
      description: text(),
      defaultColor: text(),
      allowAlpha: flag(),
    },
    undefined,
    ['key', 'label', 'defaultColor'],
  ),
);

export const CARD_TOOL_INPUTS: readonly ToolInput[] = [
  [
    'ask_question',
    'Ask the user to choose between options.',
    {
      question,
      options: countOf(option, 2, 6),
      allowSkip,
      layout: oneOf(['list', 'grid'], 'Default: list.'),
      selectionMode: oneOf(['single', 'multiple'], 'Default: single.'),
      minSelections: number(1, 6),
      maxSelections: number(1, 6),
    },
    ['question', 'options'],
  ],
  [
    'ask_color',
    'Ask the user for colors.',
    { question, fields: countOf(colorField, 1, 8), allowSkip },
    ['question', 'fields'],
  ],
  [
    'ask_model',
    'Ask the user to choose an AI model.',
    { workspace, question, modelType: oneOf(['generation', 'edit', 'upscale']) },
    ['modelType'],
  ],
  ['ask_style', 'Ask the user to choose a style.', { workspace, question }],
  ['ask_usage', 'Ask the user what the icon is for.', { question, categoryId: text('The category to show first.') }],
  ['show_payment_options', 'Show the user how to buy more credits.', { reason: text() }],
];
