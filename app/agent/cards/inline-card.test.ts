import { expect, it, vi } from 'vitest';
import type { AgentMessage } from '@/lib/agent/records';
import { normalizeCardAnswer } from './card-answer';
import { extractColorMarkers } from './color-markers';
import { findLatestInlineCard, formatCardResponseText, parseInlineCard } from './inline-card';

const fence = (name: string, content: unknown) =>
  `\`\`\`${name}\n${typeof content === 'string' ? content : JSON.stringify(content)}\n\`\`\``;
const options = [{ id: 'a', label: 'Ocean {#0ea5e9}' }, { value: 7 }];

it('finds a card and the text around it, and prefers a "card" fence to a "json" one', () => {
  const text = `Hi\n${fence('json', { type: 'question', options: [{ id: 'no' }] })} and ${fence('CARD', { title: 'Which?', choices: options })} bye`;
  const { card, textAfter, textBefore } = parseInlineCard(text);
  expect(card).toMatchObject({
    type: 'question',
    question: 'Which?',
    allowSkip: true,
    layout: 'list',
    options: [options[0], { id: '7', label: '7' }],
  });
  expect(textBefore).toMatch(/^Hi\n/);
  expect(textAfter).toBe('bye');
});

it('reads the almost-JSON that models write', () => {
  const text = fence(
    'Card',
    "Here: {'type': 'colorpicker', allow_skip: false, display: 'cards', fields: [{key: 'main', label: 'Main', defaultColor: '#FFF',},]}",
  );
  expect(parseInlineCard(text).card).toMatchObject({
    type: 'color',
    allowSkip: false,
    layout: 'grid',
    colorFields: [{ key: 'main', label: 'Main', defaultColor: '#FFF', allowAlpha: false }],
  });
});

it.each([
  ['an unclosed fence', '```card\n{"options": [{"id": "a"}]}'],
  ['a block of plain data', fence('json', { name: 'icon', size: 3 })],
  ['a question whose options are plain strings', fence('card', { question: 'Which?', options: ['a', 'b'] })],
  ['a colour card without fields', fence('card', { type: 'color' })],
  ['the type "__proto__"', fence('json', '{"type": "__proto__", "constructor": 1}')],
  ['unreadable content', fence('card', 'maybe later')],
])('leaves %s as text', (_, text) => {
  vi.spyOn(console, 'error').mockReturnValue();
  expect(parseInlineCard(text)).toEqual({ textBefore: text, card: null, textAfter: '', hasCard: false });
});

it('gives a card without an id a stable one', () => {
  const text = fence('card', { options });
  expect(parseInlineCard(text).card?.id).toMatch(/^card-[0-9a-z]+$/);
  expect(parseInlineCard(`More. ${text}`).card?.id).toBe(parseInlineCard(text).card?.id);
});

it("ignores cards that are older than the user's last message", () => {
  const createMessage = (role: AgentMessage['role'], content: string): AgentMessage => ({ id: content, role, content });
  const cardMessage = createMessage('assistant', fence('card', { id: 'x', options }));
  expect(findLatestInlineCard([cardMessage, createMessage('assistant', 'Choose.')])).toMatchObject({
    id: 'x',
    metadata: { source: 'inline_assistant_card' },
  });
  expect(findLatestInlineCard([cardMessage, createMessage('user', 'No')])).toBeNull();
});

it('formats answers as text', () => {
  const { card } = parseInlineCard(fence('card', { id: 'x', question: 'Which?', options }));
  if (!card) throw new Error('The card was not read.');
  const format = (choice: unknown) => formatCardResponseText(card, choice as never).replace('Card response [x]: ', '');
  expect(format('a')).toBe('I selected: Ocean (a)');
  expect(format('z')).toBe('I selected: z (z)');
  expect(format({ selected: 'a' })).toBe('a (a)');
  expect(format({ type: 'multiple', selected: ['a', 3, 'b'] })).toBe('a (a), b (b)');
  expect(format({ type: 'color', values: { main: '#abcdefff', size: 3 } })).toBe('main #ABCDEFFF');
  expect(format({ type: 'skipped' })).toBe("I'd like to skip this selection.");
  expect(format({})).toBe('I shared an update for "Which?".');
});

it('parses answers without a type, and skipped answers without a message', () => {
  expect(normalizeCardAnswer({ selected: 'a', label: 3 })).toEqual({ type: 'single', selected: 'a' });
  expect(normalizeCardAnswer({ skipped: true, message: '' })).toEqual({
    type: 'skipped',
    message: 'User skipped this selection',
  });
  expect(normalizeCardAnswer(['a'])).toBeNull();
});

it('extracts the colours in a text, without duplicates', () => {
  expect(extractColorMarkers('Ocean {#0ea5e9} blue {#0EA5E9}')).toEqual({ text: 'Ocean blue', colors: ['#0EA5E9'] });
});
