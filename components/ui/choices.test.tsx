import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button } from './Button';
import { Card } from './Card';
import { Icon } from './Icon';
import { OptionCard } from './OptionCard';
import { OptionTileButton } from './OptionTileButton';
import { MultiSegments, Segments } from './Segments';
import { Slider } from './Slider';
import { Switch } from './Switch';
import { Thumbnail } from './Thumbnail';
import { Tooltip } from './Tooltip';
import { useIsCompactHeight } from './use-window-height';

const options = ['a', 'b', 'c'].map((value) => ({ value, label: value }));

test('exactly one segment is always selected, by pointer or keyboard', async () => {
  const chosen: string[] = [];
  function Fill() {
    const [value, setValue] = useState('a');
    return (
      <Segments
        label="Fill"
        options={options}
        value={value}
        onValueChange={(next) => {
          chosen.push(next);
          setValue(next);
        }}
      />
    );
  }
  const screen = await render(<Fill />);
  await screen.getByRole('radio', { name: 'a' }).click();
  await screen.getByRole('radio', { name: 'b' }).click();
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(screen.getByRole('radio', { name: 'c' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(chosen).toEqual(['b', 'c']);
  await expect.element(screen.getByRole('radio', { name: 'c' })).toBeChecked();
});

test('several segments are reported in the order in which they were switched on', async () => {
  const reported: string[][] = [];
  const screen = await render(
    <MultiSegments label="Scale" options={options} value={['c']} onValueChange={(next) => reported.push(next)} />,
  );
  await screen.getByRole('button', { name: 'a' }).click();
  await screen.getByRole('button', { name: 'c' }).click();
  expect(reported).toEqual([['c', 'a'], []]);
});

test('ticking an option card leaves its settings closed; the row opens them', async () => {
  function Shadow() {
    const [checked, setChecked] = useState(false);
    return (
      <OptionCard title="Enable Shadow" checked={checked} onCheckedChange={setChecked}>
        Blur
      </OptionCard>
    );
  }
  const screen = await render(<Shadow />);
  const settings = screen.getByText('Blur');
  await screen.getByText('Enable Shadow').click();
  await expect.element(screen.getByRole('checkbox', { name: 'Enable Shadow' })).toBeChecked();
  expect(settings.query()).toBeNull();
  await screen.getByRole('button', { name: 'Enable Shadow' }).click();
  await expect.element(settings).toBeVisible();
  await expect.element(screen.getByRole('checkbox', { name: 'Enable Shadow' })).toBeChecked();
});

test('a click anywhere on a card selects it, except on its buttons', async () => {
  const events: string[] = [];
  const screen = await render(
    <Card
      data-testid="layer"
      title="Layer 1"
      badges={['Linear']}
      selected={false}
      onSelect={() => events.push('select')}
      actions={<Button onClick={() => events.push('remove')}>Remove</Button>}
    />,
  );
  await screen.getByTestId('layer').click({ position: { x: 4, y: 44 } });
  await screen.getByRole('button', { name: 'Remove' }).click();
  await userEvent.tab({ shift: true });
  await userEvent.keyboard('{Enter}');
  expect(events).toEqual(['select', 'remove', 'select']);
});

test('a slider shows a value outside its range at the nearer end, and can be moved by keyboard', async () => {
  const values: number[] = [];
  const screen = await render(
    <Slider label="Scale" max={200} value={250} onValueChange={(value) => values.push(value)} />,
  );
  const knob = screen.getByRole('slider', { name: 'Scale' });
  await expect.element(knob).toHaveAttribute('aria-valuenow', '200');
  knob.element().focus();
  await userEvent.keyboard('{ArrowLeft}');
  expect(values).toEqual([199]);
});

test('a slider commits its value when the key is released or the focus is lost', async () => {
  const ends: number[] = [];
  function Scale() {
    const [value, setValue] = useState(50);
    return <Slider label="Scale" value={value} onValueChange={setValue} onValueCommit={(end) => ends.push(end)} />;
  }
  const screen = await render(<Scale />);
  const knob = screen.getByRole('slider');
  knob.element().focus();
  await userEvent.keyboard('{ArrowRight>20}');
  await expect.element(knob).toHaveAttribute('aria-valuenow', '70');
  expect(ends).toEqual([]);
  await userEvent.keyboard('{/ArrowRight}');
  expect(ends).toEqual([70]);
  await userEvent.keyboard('{ArrowLeft>5}');
  knob.element().blur();
  await userEvent.keyboard('{/ArrowLeft}');
  expect(ends).toEqual([70, 65]);
});

test('a busy button keeps its focus and size, and ignores clicks', async () => {
  let clicks = 0;
  const button = (busy: boolean) => (
    <Button icon={<Icon icon="lucide:zap" />} busy={busy} onClick={() => clicks++}>
      Export
    </Button>
  );
  const screen = await render(button(false));
  const element = screen.getByRole('button', { name: 'Export' });
  await element.click();
  const width = element.element().getBoundingClientRect().width;
  await screen.rerender(button(true));
  await userEvent.keyboard('{Enter}');
  expect(clicks).toBe(1);
  expect(element.element().getBoundingClientRect().width).toBe(width);
  await expect.element(element).toHaveFocus();
});

test('a tooltip explains a switch without changing its state', async () => {
  const screen = await render(
    <Tooltip content="Lossy compression" delay={0}>
      <Switch aria-label="Quantize" defaultChecked />
    </Tooltip>,
  );
  const control = screen.getByRole('switch', { name: 'Quantize' });
  await expect.element(control).toHaveAttribute('data-state', 'checked');
  await control.hover();
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Lossy compression');
});

test('only a selected tile has a dot', async () => {
  const tile = (selected: boolean) => <OptionTileButton label="Flat" icon="F" selected={selected} animate />;
  const screen = await render(tile(false));
  const element = screen.getByRole('button', { name: 'Flat' }).element();
  const parts = element.childElementCount;
  await screen.rerender(tile(true));
  expect(element.childElementCount).toBeGreaterThan(parts);
  expect(element.getAttribute('aria-pressed')).toBe('true');
});

test.each([
  ['ph:star-fill', '0 0 256 256'],
  ['lucide:zap', '0 0 24 24'],
  ['devicon:android', '0 0 128 128'],
])('the icon %s is drawn at once, in the units of its set', async (name, viewBox) => {
  const screen = await render(<Icon icon={name} />);
  expect(screen.container.querySelector('svg')?.getAttribute('viewBox')).toBe(viewBox);
});

test('a window is compact below the threshold', async () => {
  const Height = () => <output>{useIsCompactHeight() ? 'compact' : 'tall'}</output>;
  await page.viewport(1360, 900);
  const screen = await render(<Height />);
  const output = screen.getByRole('status');
  await expect.element(output).toHaveTextContent('tall');
  await page.viewport(1360, 899);
  await expect.element(output).toHaveTextContent('compact');
  await page.viewport(1360, 900);
  await expect.element(output).toHaveTextContent('tall');
});

test('a thumbnail that is partly in view is scrolled into view by the Tab key', async () => {
  const screen = await render(
    <div data-testid="row" className="flex w-30 overflow-x-auto p-1">
      <Thumbnail label="Boat" />
      <Thumbnail label="Star" />
    </div>,
  );
  await userEvent.tab();
  await userEvent.tab();
  const star = screen.getByRole('button', { name: 'Star' });
  await expect.element(star).toHaveFocus();
  const getRight = (element: Element) => element.getBoundingClientRect().right;
  expect(getRight(star.element())).toBeLessThanOrEqual(getRight(screen.getByTestId('row').element()));
});
