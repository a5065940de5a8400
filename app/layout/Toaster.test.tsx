import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Dialog, DialogContent, DialogDescription, DialogTitle, ToastAction } from '@/components/ui';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { toast } from '@/stores/toast';
import { Toaster } from './Toaster';

test('a toast can be answered and closed over an open dialog, which stays', async () => {
  let restarts = 0;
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

  show();
  await region.getByText('Restart', { exact: true }).click();
  expect(restarts).toBe(1);
  await expect.element(region.getByText('Update ready')).not.toBeInTheDocument();

  show();
  await region.getByTitle('Close').click();
  await expect.element(region.getByText('Update ready')).not.toBeInTheDocument();
  await expect.element(page.getByRole('dialog', { name: 'Library' })).toBeVisible();
});
