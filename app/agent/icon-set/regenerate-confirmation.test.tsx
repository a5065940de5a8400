import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { type PendingRegeneration, RegenerateConfirmation } from './RegenerateConfirmation';

test('a refusal is told in the dialog, until it is tried again', async () => {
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
