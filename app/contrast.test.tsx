import { afterEach, beforeEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Card, DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '@/components/ui';

const setContrastTheme = (value: 'active' | 'none') =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
beforeEach(() => setContrastTheme('active'));
afterEach(() => setContrastTheme('none'));

test.each(['checkered', 'checkered-large', 'checkered-paper'])(
  'the %s background stays visible behind images in contrast themes, so that black icons can be seen',
  async (background) => {
    const screen = await render(<div data-testid="ground" className={background} />);
    expect(getComputedStyle(screen.getByTestId('ground').element()).backgroundImage).toContain('gradient');
  },
);

test('a menu has an outline', async () => {
  const screen = await render(
    <DropdownMenu open>
      <DropdownMenuTrigger>File</DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuItem>Open</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>,
  );
  await expect.element(screen.getByRole('menu')).toHaveStyle({ outlineStyle: 'solid' });
});

test('of two selected platforms, the focused one has a different outline', async () => {
  const screen = await render(
    ['iOS', 'Web'].map((name) => <Card key={name} title={name} selected onSelect={() => {}} />),
  );
  await userEvent.tab();
  const [focused, unfocused] = screen
    .getByRole('button')
    .elements()
    .map((card) => getComputedStyle(card).outline);
  expect(focused).not.toBe(unfocused);
});
