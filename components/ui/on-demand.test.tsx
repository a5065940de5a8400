import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { onDemand } from './on-demand';

test('code that could not be loaded is asked for again', async () => {
  const Panel = () => <p>Panel</p>;
  const load = vi.fn().mockRejectedValueOnce(new Error('The host is busy')).mockResolvedValue(Panel);
  const Lazy = onDemand(load);
  const screen = await render(<Lazy />);
  await expect.element(screen.getByText('Panel')).toBeVisible();
  expect(load).toHaveBeenCalledTimes(2);
});
