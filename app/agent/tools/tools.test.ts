import { describe, expect, it } from 'vitest';
import { isAgentPreviewTool } from '@/lib/agent/preview-tools';
import { AGENT_TOOL_CATALOGUE, isBackendTool } from './catalogue';
import { findClosestName } from './closest-name';
import { coerceToolArguments, normalizeToolName } from './coerce-arguments';
import { normalizeToolCall, toolArgumentParseError } from './normalize-tool-call';
import { PREVIEW_TOOL_INPUTS } from './preview-tools';
import { repairToolArguments } from './repair-json';
import { isCardTool } from './tool-kinds';

it('lists 38 tools, nine of them run by the service', () => {
  const names = AGENT_TOOL_CATALOGUE.map(({ name }) => name);
  expect([names.length, names[0], names[12], names[23], names[29]]).toEqual([
    38,
    'iconset_list',
    'get_background_layers',
    'ask_question',
    'generate_image',
  ]);
  expect(names.filter(isBackendTool)).toHaveLength(9);
});

it('can run every preview tool', () => {
  expect(PREVIEW_TOOL_INPUTS.filter(([name]) => !isAgentPreviewTool(name))).toEqual([]);
});

it.each([
  ['Generate-Image', 'generate_image'],
  ['generate image', 'generate_image'],
  ['generate_imge', 'generate_image'],
  ['ask_stlye', 'ask_stlye'],
  ['show_payment_card', 'show_payment_card'],
  [' new_tool ', 'new_tool'],
  ['  ', '  '],
  ['__proto__', '__proto__'],
])('reads the tool name "%s" as "%s"', (given, meant) => {
  expect(normalizeToolName(given)).toBe(meant);
});

it('finds no name when two are equally close, unless a third is closer', () => {
  const near = ['cat', 'car'].map((name) => [name, name] as const);
  expect(findClosestName('caz', near, 1)).toBeNull();
  expect(findClosestName('caz', [...near, ['caz', 'caz']], 1)).toBe('caz');
});

describe('arguments', () => {
  it.each([
    [
      'modify_background',
      { layer_index: '2', Angle: '45.5', positionx: ' 10 ' },
      { layerIndex: 2, angle: 45.5, positionX: 10 },
    ],
    ['modify_background', { angle: '1e3', layerId: 7, other: '5' }, { angle: '1e3', layerId: 7, other: '5' }],
    ['add_background_layer', { Select: 'No', clip_icon: 'maybe' }, { select: false, clipIcon: 'maybe' }],
    [
      'ask_question',
      { options: [{ Label: 'A', colors: '#111, ,#222', metadata: { Label: 1 } }, { colors: '#333' }] },
      { options: [{ label: 'A', colors: ['#111', '#222'], metadata: { Label: 1 } }, { colors: '#333' }] },
    ],
    ['ask_question', { options: '[{"Label": "A"}, {"id": "b"}]' }, { options: [{ label: 'A' }, { id: 'b' }] }],
    [
      'iconset_generate',
      { icons: "['home', 'user']", animation: '{"frame_count": "4"}', name: '[New]' },
      { icons: ['home', 'user'], animation: { frameCount: 4 }, name: '[New]' },
    ],
    ['iconset_revise', { icons: '[home, "user"]' }, { icons: ['home', 'user'] }],
    ['iconset_edit_item', { index: '3.9' }, { index: 3 }],
    ['show_payment_card', { Reason: '1' }, { Reason: '1' }],
  ])('of %s are corrected to match its schema: %j', (tool, given, expected) => {
    expect(coerceToolArguments(given, tool)).toEqual(expected);
  });

  it('named "__proto__" or "constructor" stay ordinary properties', () => {
    const args = coerceToolArguments(JSON.parse('{"__proto__": {"value": 1}, "constructor": 2}'), 'adjust_contrast');
    expect(Object.getPrototypeOf(args)).toBe(Object.prototype);
    expect(JSON.stringify(args)).toBe('{"__proto__":{"value":1},"constructor":2}');
  });

  it.each([
    ['```json\n{"a": 1}\n```', { a: 1 }],
    ["{name: 'it\\'s \"new\"', size: 3,}", { name: 'it\'s "new"', size: 3 }],
    ['｛“a”：1，“b”：［2］｝', { a: 1, b: [2] }],
    ['"a": 1', { a: 1 }],
    ['{"a": {"b": [1, "c', { a: { b: [1, 'c'] } }],
    ['Sure: {"a": 1} there', { a: 1 }],
    ['nothing', null],
  ])('are repaired: %s', (text, expected) => {
    expect(JSON.parse(repairToolArguments(text) ?? 'null')).toEqual(expected);
  });
});

it('keeps the complete fields of truncated arguments, wherever they end', () => {
  const fields = [
    { key: 'sky', label: 'The "sky", at 5.5', isWide: true },
    { key: 'sea', label: 'Sea', tags: ['a', 'b'] },
  ];
  const whole = JSON.stringify({ question: 'Which colours?', fields });
  const second = whole.indexOf(',{"key"');
  for (let end = 1; end < whole.length; end++) {
    const repaired: typeof fields = JSON.parse(repairToolArguments(whole.slice(0, end)) ?? 'null')?.fields;
    expect([whole.slice(0, end), repaired?.[0]]).toEqual([
      whole.slice(0, end),
      end > second ? fields[0] : repaired?.[0],
    ]);
    if (end > second + 16) expect([whole.slice(0, end), repaired[1]?.key]).toEqual([whole.slice(0, end), 'sea']);
  }
});

it('gives up on arguments that are too long to repair', () => {
  expect(repairToolArguments(`{"a": "${'x'.repeat(24_000)}`)).toBeNull();
});

it('finds the arguments of a call that repeats itself in them', () => {
  const args = { name: 'adjust_contrast', arguments: '{"Value": "5"}' };
  expect(normalizeToolCall({ ...args, arguments: args }).arguments).toEqual({ value: 5 });
});

it('turns arguments that cannot be parsed into a call that holds the error', () => {
  const call = normalizeToolCall({ id: ' ', name: 'Edit Image', arguments: 'blue, please' });
  expect(call).toMatchObject({ id: expect.stringMatching(/^[\w-]{21}$/), name: 'edit_image' });
  expect(toolArgumentParseError(call)).toBe(
    'Tool arguments for "edit_image" could not be parsed: Invalid JSON arguments.',
  );
  expect(normalizeToolCall(null)).toMatchObject({ name: 'unknown_tool', arguments: {} });
  expect(toolArgumentParseError(normalizeToolCall({ name: 'web_search', arguments: "{query: 'x'}" }))).toBeNull();
  expect(isCardTool(normalizeToolCall({ name: 'show_payment_card' }).name)).toBe(true);
});
