import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Announcement } from './Announcement';

test('what has happened is read out once, even if its workspace was hidden or is shown again later', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const show = (text: string, hidden = false) => (
    <div hidden={hidden}>
      <Announcement>{text}</Announcement>
    </div>
  );
  const status = page.getByRole('status');
  const view = await render(show('File saved', true));
  vi.advanceTimersByTime(60_000);
  await view.rerender(show('File saved'));
  await expect.element(status).toHaveTextContent('File saved');
  vi.advanceTimersByTime(60_000);
  await expect.element(status).toHaveTextContent(/^$/);
  await view.rerender(show(''));
  await view.rerender(show('File saved'));
  await expect.element(status).toHaveTextContent('File saved');
});
