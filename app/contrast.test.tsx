import { afterEach, beforeEach, expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '@/components/ui';

const setContrastTheme = (value: 'active' | 'none') =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
beforeEach(() => setContrastTheme('active'));
afterEach(() => setContrastTheme('none'));

test.each(['checkered', 'checkered-large', 'checkered-paper'])(
  '%s stays behind pictures: on a dark theme black icons would vanish',
  async (ground) => {
    const screen = await render(<div data-testid="ground" className={ground} />);
    expect(getComputedStyle(screen.getByTestId('ground').element()).backgroundImage).toContain('gradient');
  },
);

test('a menu has an edge', async () => {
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
