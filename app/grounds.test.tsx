import { afterEach, expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';

const setContrastTheme = (value: 'active' | 'none') =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
afterEach(() => setContrastTheme('none'));

test.each([
  'checkered',
  'checkered-large',
  'checkered-paper',
])('%s stays behind pictures in a contrast theme: on a dark one black icons would vanish', async (ground) => {
  await setContrastTheme('active');
  const { getByTestId } = await render(<div data-testid="ground" className={ground} />);
  expect(getComputedStyle(getByTestId('ground').element()).backgroundImage).toContain('gradient');
});
