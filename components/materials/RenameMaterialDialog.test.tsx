import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { RenameMaterialDialog, type RenameMaterialDialogProps } from './RenameMaterialDialog';

const field = page.getByRole('textbox', { name: 'Display Name' });
const save = page.getByRole('button', { name: 'Save' });

async function open(given: Partial<RenameMaterialDialogProps> = {}) {
  const onOpenChange = vi.fn();
  const onRename = vi.fn(async (_name: string) => {});
  const props = { open: true, currentName: 'Rocket', materialId: 'mat_1', materialType: 'uploaded' } as const;
  const show = (changed = given) => (
    <RenameMaterialDialog {...props} onOpenChange={onOpenChange} onRename={onRename} {...changed} />
  );
  const { rerender } = await render(show(), { wrapper: TestLanguage });
  return { onOpenChange, onRename, rerender: (changed: typeof given) => rerender(show({ ...given, ...changed })) };
}

test('passes on the trimmed name, then closes', async () => {
  const { onRename, onOpenChange } = await open();
  await expect.element(field).toHaveFocus();
  await userEvent.fill(field, '  Moon ');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false));
  expect(onRename.mock.calls).toEqual([['Moon']]);
});

test('rejects an empty name, and does not save an unchanged one', async () => {
  const { onRename, onOpenChange } = await open({ maxLength: 12 });
  await userEvent.fill(field, '   ');
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Name cannot be empty');
  expect(onOpenChange).not.toHaveBeenCalled();

  await userEvent.fill(field, ' Rocket  ');
  await save.click();
  expect(onOpenChange).toHaveBeenCalledWith(false);
  expect(onRename).not.toHaveBeenCalled();

  await userEvent.fill(field, '');
  await userEvent.type(field, 'A name too long');
  await expect.element(field).toHaveValue('A name too l');
});

test('stays open while saving, and shows the reason if that fails', async () => {
  let fail = (_reason: unknown) => {};
  const { onOpenChange, rerender } = await open({
    onRename: () => new Promise((_, reject) => (fail = reject)),
  });
  await userEvent.fill(field, 'Moon');
  await save.click();
  await userEvent.keyboard('{Escape}');
  expect(onOpenChange).not.toHaveBeenCalled();
  fail(new Error('Material not found'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Material not found');
  await expect.element(field).toHaveValue('Moon');

  await save.click();
  fail('no error');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to rename');

  await save.click();
  fail(new TypeError('fetch failed'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('No connection to Glimbra');

  await rerender({ open: false });
  await expect.element(field).not.toBeInTheDocument();
  await rerender({ open: true });
  await expect.element(field).toHaveValue('Rocket');
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
});
