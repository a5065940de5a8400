import { expect, test } from 'vitest';
import { useEditorStore } from '@/stores/editor';
import { takeFromPreviousPage } from '../page/next-page';
import { leaveUnsavedMark } from './unsaved-mark';

test('platforms that were selected without an image leave no mark of unsaved work', async () => {
  const editor = useEditorStore.getState();
  editor.togglePreset('Web');
  await leaveUnsavedMark();
  expect(takeFromPreviousPage('unsaved-work')).toBeNull();

  editor.addUploadedImage({ id: 'fox', file: null, preview: '/fox' });
  await leaveUnsavedMark();
  expect(takeFromPreviousPage('unsaved-work')).toBe(true);
});
