import { Component, type ReactNode, useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { dialogOnDemand, onDemand, onMissingCode } from './on-demand';

const told = vi.fn();
let stop = () => {};
beforeEach(() => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 1000 });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  stop = onMissingCode(told.mockClear());
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

test('code that could not be loaded is requested again', async () => {
  const Panel = () => <p>Panel</p>;
  const load = vi.fn().mockRejectedValueOnce(new Error('The host is busy')).mockResolvedValue(Panel);
  const Lazy = onDemand(load);
  const screen = await render(<Lazy />);
  await expect.element(screen.getByText('Panel')).toBeVisible();
  expect(load).toHaveBeenCalledTimes(2);
});

class Boundary extends Component<{ readonly children: ReactNode }> {
  override state = { hasFailed: false };
  static getDerivedStateFromError = () => ({ hasFailed: true });
  override render = () => (this.state.hasFailed ? 'Failed' : this.props.children);
}

test("a part of the page that can't be loaded is reported, and left to the error boundary", async () => {
  const Lazy = onDemand(() => Promise.reject(new Error('Not found')));
  const screen = await render(<Lazy />, { wrapper: Boundary });
  await expect.element(screen.getByText('Failed')).toBeVisible();
  expect(told).toHaveBeenCalledOnce();
});

test("a dialog that can't be loaded closes with a notice; the next opening tries again", async () => {
  const load = vi.fn().mockRejectedValue(new Error('Not found'));
  const Lazy = dialogOnDemand<{ open: boolean; onOpenChange: (open: boolean) => void }>(load);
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
});
