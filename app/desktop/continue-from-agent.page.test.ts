import { beforeEach, expect, test, vi } from 'vitest';
import { saveForNextPage } from '@/client/page/next-page';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { restoreFromPreviousPage } from './continue-from-agent';

const editor = useEditorStore.getState;

beforeEach(() => {
  editor().resetEditor();
  useSessionStore.getState().setSession(sampleSession('ada'));
});

const saveImage = (userId: string) =>
  saveForNextPage('agent-image', { userId, id: 'source', url: '/picture', aiImageId: 'ai', style: { iconScale: 60 } });

test("the editor shows the agent's image once, after restoring its own work", async () => {
  saveForNextPage('unsaved-work', true);
  saveImage('ada');
  restoreFromPreviousPage();
  expect(editor()).toMatchObject({ hasUnsavedChanges: true, currentSourceImageId: null });
  await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('source'));
  expect(editor()).toMatchObject({ currentAiImageId: 'ai', processingOptions: { iconScale: 60 } });
  editor().resetEditor();
  restoreFromPreviousPage();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(editor().currentSourceImageId).toBeNull();
});

test('an image of another user is ignored', async () => {
  saveImage('ben');
  restoreFromPreviousPage();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(editor().currentSourceImageId).toBeNull();
});
