import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { dialogOnDemand, onDemand, onMissingCode } from './on-demand';

test('code that could not be loaded is requested again', async () => {
  const Panel = () => <p>Panel</p>;
  const load = vi.fn().mockRejectedValueOnce(new Error('The host is busy')).mockResolvedValue(Panel);
  const Lazy = onDemand(load);
  const screen = await render(<Lazy />);
  await expect.element(screen.getByText('Panel')).toBeVisible();
  expect(load).toHaveBeenCalledTimes(2);
});

test("a dialog that can't be loaded closes with a notice; the next opening tries again", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 1000 });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const load = vi.fn().mockRejectedValue(new Error('Not found'));
  const Lazy = dialogOnDemand<{ open: boolean; onOpenChange: (open: boolean) => void }>(load);
  const told = vi.fn();
  const stop = onMissingCode(told);
  function Surroundings() {
    const [open, setOpen] = useState(false);
    return (
      <>
        <button type="button" onClick={() => setOpen(true)}>
          {open ? 'Opened' : 'Open'}
        </button>
        <Lazy open={open} onOpenChange={setOpen} />
      </>
    );
  }
  const screen = await render(<Surroundings />);
  await screen.getByText('Open', { exact: true }).click();
  await expect.element(screen.getByText('Opened')).toBeVisible();
  await expect.element(screen.getByText('Open', { exact: true })).toBeVisible();
  expect(told).toHaveBeenCalledOnce();
  load.mockResolvedValue(({ open }: { open: boolean }) => open && <p>Library</p>);
  await screen.getByText('Open', { exact: true }).click();
  await expect.element(screen.getByText('Library')).toBeVisible();
  stop();
  vi.useRealTimers();
});
