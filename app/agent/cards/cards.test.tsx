import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useAgentStore } from '@/stores/agent';
import { ToolCardView } from './ToolCardView';

beforeEach(() => useAgentStore.getState().resetAgent());

async function ask(name: string, args: Readonly<Record<string, unknown>>) {
  const onSelect = vi.fn();
  const onSkip = vi.fn();
  const toolCall = { id: name, name, arguments: args };
  await render(<ToolCardView toolCall={toolCall} onSelect={onSelect} onSkip={onSkip} disabled={false} />, {
    wrapper: TestLanguage,
  });
  return { onSelect, onSkip };
}
const button = (name: string | RegExp) => page.getByRole('button', { name });
const options = ['Noon', 'Dusk {#FF8800}', 'Night', 'Winter'].map((label, index) => ({ id: `o${index}`, label }));

test('multiple choice enforces its bounds, and keeps the order of the clicks', async () => {
  const { onSelect } = await ask('ask_question', {
    question: 'Which?',
    options,
    selectionMode: 'multiple',
    minSelections: 2,
    maxSelections: 3,
  });
  await expect.element(page.getByText('Select between 2 and 3')).toBeVisible();
  await button('Night').click();
  await expect.element(button('Confirm selection')).toBeDisabled();
  await button('Dusk').click();
  await button('Noon').click();
  await expect.element(button('Winter')).toBeDisabled();
  await expect.element(page.getByText('3 selected')).toBeVisible();
  await button('Confirm selection').click();
  expect(onSelect.mock.lastCall?.[0]).toMatchObject({
    selected: ['o2', 'o1', 'o0'],
    options: [{ label: 'Night' }, { id: 'o1', label: 'Dusk' }, {}],
  });
});

test.each([
  ['ask_color', { question: 'No field?', allowSkip: false }],
  ['ask_question', { question: 'Too few?', selectionMode: 'multiple', minSelections: 9, options, allowSkip: false }],
  ['ask_question', { question: 'No option?', allowSkip: false }],
])('a card that cannot be answered can be skipped: %s %j', async (name, args) => {
  const { onSkip } = await ask(name, args);
  await expect.element(page.getByText(args.question)).toBeVisible();
  await button('None of these / Skip').click();
  expect(onSkip).toHaveBeenCalledOnce();
});

test('plain strings and numbers are valid options', async () => {
  const { onSelect } = await ask('ask_question', { question: 'Which?', options: [12, 'Dusk', { label: 'Night' }] });
  await expect.element(button('12')).toBeVisible();
  await expect.element(button('Night')).toBeVisible();
  await button('Dusk').click();
  expect(onSelect).toHaveBeenCalledWith('Dusk');
});

test('invalid default colours are corrected, and answers contain them as RGBA', async () => {
  const fields = [
    { key: 'lamp', label: 'Lamp', defaultColor: '#ff000080' },
    { key: 'sea', label: 'Sea', defaultColor: '#00ff0080', allowAlpha: true },
    { key: 'odd', label: 'Odd', defaultColor: 'no colour' },
  ];
  const { onSelect } = await ask('ask_color', { question: 'Colours', fields });
  await button('Confirm').click();
  expect(onSelect).toHaveBeenCalledWith({
    type: 'color',
    values: { lamp: '#FF0000FF', sea: '#00FF0080', odd: '#000000FF' },
  });
});

test('choosing a usage shows its subcategories, with a way back', async () => {
  const { onSelect } = await ask('ask_usage', {});
  await button('App').click();
  await expect.element(page.getByText('App - Choose a subcategory')).toBeVisible();
  await button('Back').click();
  await button('App').click();
  await button('Weather').click();
  expect(onSelect).toHaveBeenCalledWith(expect.stringContaining('weather'));
});

test('an icon set is offered only models that can draw sets', async () => {
  const { onSelect } = await ask('ask_model', { workspace: 'iconset' });
  await expect.element(page.getByText('Select an AI model')).toBeVisible();
  expect(page.getByText('SeedDream').query()).toBeNull();
  await button('Confirm').click();
  expect(onSelect).toHaveBeenCalledWith('gpt-image-2.6-flare-medium');
});

test('a payment card shows only the figures that are known', async () => {
  const { onSkip } = await ask('show_payment_options', { reason: 'Nine credits more.' });
  await expect.element(page.getByRole('region', { name: 'Top up credits Nine credits more.' })).toBeVisible();
  expect(page.getByText('Required').query()).toBeNull();
  await button('Continue later').click();
  expect(onSkip).toHaveBeenCalledOnce();
});
