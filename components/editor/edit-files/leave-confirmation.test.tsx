import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import type { DesktopProject } from '@/desktop/shared/editor-records';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { paintArea } from '@/lib/testing/test-images';
import { useEditorStore } from '@/stores/editor';
import { useUnsavedWork } from '@/stores/unsaved-work';
import { LeaveConfirmation } from './LeaveConfirmation';

const editor = useEditorStore.getState;

beforeEach(() => {
  editor().resetEditor();
  editor().setUploadedImages([{ id: 'a', file: null, preview: paintArea('red', 30, 30), displayName: 'logo.png' }]);
  editor().setSelectedPresets(['web']);
  editor().setHasUnsavedChanges(true);
});

async function ask(isSaved = true) {
  const host = installFakeBridge({
    'files.saveBinary': { canceled: !isSaved, path: isSaved ? '/a.glimbra' : null, bytesWritten: 1 },
    'projects.save': {} as DesktopProject,
  });
  const screen = await render(<LeaveConfirmation />, { wrapper: TestLanguage });
  const answered = host.request('app.onLeaveRequest', {}).then(({ result }) => result);
  return { host, screen, answered };
}

test('the window closes without asking when nothing is unsaved', async () => {
  editor().setHasUnsavedChanges(false);
  expect(await (await ask()).answered).toBe('leave');
});

test.each([
  ['Discard', 'leave'],
  ['Cancel', 'stay'],
] as const)('the button “%s” answers the host with “%s”', async (name, result) => {
  const { host, screen, answered } = await ask();
  await screen.getByRole('button', { name }).click();
  expect(await answered).toBe(result);
  expect([host.log, editor().hasUnsavedChanges]).toEqual([[], true]);
  await expect.element(screen.getByRole('alertdialog')).not.toBeInTheDocument();
});

test.each([
  [true, 'leave'],
  [false, 'stay'],
] as const)('Enter starts a save; with isSaved = %s, the host gets the answer “%s”', async (isSaved, result) => {
  const { host, screen, answered } = await ask(isSaved);
  await expect.element(screen.getByRole('button', { name: 'Save' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(await answered).toBe(result);
  expect([host.calls('files.saveBinary').length, editor().hasUnsavedChanges]).toEqual([1, !isSaved]);
});

test('a dialog above the editor is saved first, and the window stays open when that fails', async () => {
  const { host, screen, answered } = await ask();
  const isSaved = vi.fn(async () => false);
  await renderHook(() => useUnsavedWork(true, isSaved));
  await screen.getByRole('button', { name: 'Save' }).click();
  expect(await answered).toBe('stay');
  expect([isSaved.mock.calls.length, host.log]).toEqual([1, []]);
});
