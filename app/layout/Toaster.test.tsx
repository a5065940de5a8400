import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle, ToastAction } from '@/components/ui';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { freezeClock } from '@/lib/testing/freeze-clock';
import { toast } from '@/stores/toast';
import { Toaster } from './Toaster';

test('a toast can be used and closed over an open dialog, which stays open', async () => {
  let restarts = 0;
  const onOpenChange = vi.fn();
  const content = (isOpen: boolean) => (
    <>
      <Toaster />
      <Dialog open={isOpen} onOpenChange={onOpenChange}>
        <DialogContent>
          <DialogTitle>Library</DialogTitle>
          <DialogDescription>Dialog</DialogDescription>
        </DialogContent>
      </Dialog>
    </>
  );
  const screen = await render(content(false), { wrapper: TestLanguage });
  const region = page.getByRole('region', { name: 'Notifications (F8)', includeHidden: true });
  const show = () =>
    toast({
      title: 'Update ready',
      duration: 0,
      action: (
        <ToastAction altText="Restart from the menu" onClick={() => restarts++}>
          Restart
        </ToastAction>
      ),
    });

  show(); // before the dialog opens
  await screen.rerender(content(true));
  await region.getByText('Restart', { exact: true }).click();
  expect(restarts).toBe(1);
  await expect.element(region.getByText('Update ready')).not.toBeInTheDocument();

  show(); // over the open dialog
  await region.getByTitle('Close').click();
  await expect.element(region.getByText('Update ready')).not.toBeInTheDocument();
  expect(onOpenChange).not.toHaveBeenCalled();
});

test('Escape closes the dialog under a toast that fades', async () => {
  await render(
    <>
      <Toaster />
      <Dialog defaultOpen>
        <DialogContent>
          <DialogTitle>Library</DialogTitle>
          <DialogDescription>Dialog</DialogDescription>
        </DialogContent>
      </Dialog>
    </>,
    { wrapper: TestLanguage },
  );
  const shown = toast({
    title: 'Saved',
    duration: 0,
    ref: (notice) => notice?.style.setProperty('animation-duration', '60s', 'important'),
  });
  const notice = page
    .getByRole('region', { name: 'Notifications (F8)', includeHidden: true })
    .getByRole('listitem', { includeHidden: true });
  await expect.element(notice).toHaveAttribute('data-state', 'open');
  shown.dismiss();
  await expect.element(notice).toHaveAttribute('data-state', 'closed');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog', { name: 'Library' })).not.toBeInTheDocument();
});

test('Escape closes the dialog under a toast, and the toast stays', async () => {
  await render(
    <>
      <Toaster />
      <Dialog defaultOpen>
        <DialogContent>
          <DialogTitle>Library</DialogTitle>
          <DialogDescription>Dialog</DialogDescription>
        </DialogContent>
      </Dialog>
    </>,
    { wrapper: TestLanguage },
  );
  const dialog = page.getByRole('dialog', { name: 'Library' });
  await expect.element(dialog).toBeVisible();
  toast({ title: 'Saved', duration: 0 });
  const notice = page.getByRole('region', { name: 'Notifications (F8)', includeHidden: true }).getByText('Saved');
  await expect.element(notice).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.element(notice).toBeVisible();
});

test('a toast stays above the element in its corner, however long its text is, and stays open under the pointer', async () => {
  freezeClock();
  await render(
    <>
      <div className="toast-floor fixed inset-x-0 bottom-0 h-50" />
      <Toaster />
    </>,
    { wrapper: TestLanguage },
  );
  toast({ title: 'Failed', description: 'word '.repeat(2000), duration: 1500 });
  const notice = page.getByRole('region', { name: 'Notifications (F8)' }).getByRole('listitem');
  await notice.hover();
  const { top, bottom } = notice.element().getBoundingClientRect();
  expect(top).toBeGreaterThan(0);
  expect(bottom).toBe(window.innerHeight - 200 - 16);
  vi.advanceTimersByTime(2000);
  await expect.element(notice).toHaveAttribute('data-state', 'open');
  await userEvent.unhover(notice);
  vi.advanceTimersByTime(1500);
  await expect.element(notice).not.toBeInTheDocument();
});

test('a toast is placed above the buttons of a dialog', async () => {
  await page.viewport(700, 600);
  await render(
    <>
      <Toaster />
      <Dialog defaultOpen>
        <DialogContent className="h-140 max-w-160">
          <DialogTitle>Repaint</DialogTitle>
          <DialogDescription>Dialog</DialogDescription>
          <DialogFooter className="self-end">
            <button type="button">Generate</button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </>,
    { wrapper: TestLanguage },
  );
  toast({ title: 'Failed', duration: 0 });
  const notice = page
    .getByRole('region', { name: 'Notifications (F8)', includeHidden: true })
    .getByRole('listitem', { includeHidden: true });
  const footer = page.getByText('Generate').element().getBoundingClientRect();
  await expect.poll(() => notice.element().getBoundingClientRect().bottom).toBeLessThan(footer.top);
});

test("screen readers announce a toast in the user's language", async () => {
  await render(
    <TestLanguage language="ja">
      <Toaster />
    </TestLanguage>,
  );
  toast({ title: '保存しました' });
  await expect.element(page.getByRole('status').filter({ hasText: '通知' })).toHaveTextContent('通知 保存しました');
  await expect.element(page.getByRole('region')).toHaveAccessibleName('通知（F8）');
});
