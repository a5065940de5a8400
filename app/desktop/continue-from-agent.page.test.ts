import { beforeEach, expect, test, vi } from 'vitest';
import { leaveForNextPage } from '@/client/page/next-page';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { continueFromFormerPage } from './continue-from-agent';

const editor = useEditorStore.getState;

beforeEach(() => {
  editor().resetEditor();
  useSessionStore.getState().setSession(sampleSession('ada'));
});

const leave = (userId: string) =>
  leaveForNextPage('agent-image', { userId, id: 'source', url: '/picture', aiImageId: 'ai', style: { iconScale: 60 } });

test("the editor shows the agent's image once, after restoring its own work", async () => {
  leaveForNextPage('unsaved-work', true);
  leave('ada');
  continueFromFormerPage();
  expect(editor()).toMatchObject({ hasUnsavedChanges: true, currentSourceImageId: null });
  await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('source'));
  expect(editor()).toMatchObject({ currentAiImageId: 'ai', processingOptions: { iconScale: 60 } });
  editor().resetEditor();
  continueFromFormerPage();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(editor().currentSourceImageId).toBeNull();
});

test('an image of another user is ignored', async () => {
  leave('ben');
  continueFromFormerPage();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(editor().currentSourceImageId).toBeNull();
});
