import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { type PendingRegeneration, RegenerateConfirmation } from './RegenerateConfirmation';

test('an error is shown in the dialog until the next attempt', async () => {
  const pending = { icon: { name: 'house' }, cost: 450, requestId: 'r' } as PendingRegeneration;
  const onConfirm = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error('Insufficient credits'));
  await render(<RegenerateConfirmation pending={pending} onConfirm={onConfirm} onClose={() => {}} />, {
    wrapper: TestLanguage,
  });
  const dialog = page.getByRole('alertdialog');
  await dialog.getByRole('button').last().click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('Insufficient credits');
  await dialog.getByRole('button').last().click();
  await expect.poll(() => dialog.getByRole('alert').query()).toBeNull();
  expect(onConfirm).toHaveBeenCalledTimes(2);
});

test('holding Enter does not accept a price that has changed after the first press', async () => {
  const pending = { icon: { name: 'house' }, cost: 450, requestId: 'r' } as PendingRegeneration;
  const onConfirm = vi.fn<() => Promise<void>>().mockRejectedValue(new Error('The price has changed.'));
  await render(<RegenerateConfirmation pending={pending} onConfirm={onConfirm} onClose={() => {}} />, {
    wrapper: TestLanguage,
  });
  (page.getByRole('alertdialog').getByRole('button').last().element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter>9/}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('The price has changed.');
  expect(onConfirm).toHaveBeenCalledOnce();
});
