import { beforeEach, expect, test, vi } from 'vitest';
import { saveForNextPage } from '@/client/page/next-page';
import { DEFAULT_AGENT_PREVIEW_STATE } from '@/lib/agent/preview-state';
import { agentPreviewStateToProcessingOptions } from '@/lib/agent/preview-style';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { restoreFromPreviousPage } from './continue-from-agent';

const editor = useEditorStore.getState;

beforeEach(() => {
  editor().resetEditor();
  useSessionStore.getState().setSession(sampleSession('ada'));
});

const saveImage = (userId: string, style: Partial<ProcessingOptions> = { iconScale: 60 }) =>
  saveForNextPage('agent-image', {
    userId,
    id: 'source',
    url: '/picture',
    aiImageId: 'ai',
    displayName: 'Kite',
    style,
  });

test("the editor shows the agent's image once, after restoring its own work", async () => {
  saveForNextPage('unsaved-work', true);
  saveImage('ada');
  restoreFromPreviousPage();
  expect(editor()).toMatchObject({ hasUnsavedChanges: true, currentSourceImageId: null });
  await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('source'));
  const shown = { currentAiImageId: 'ai', uploadedImages: [{ displayName: 'Kite' }] };
  expect(editor()).toMatchObject({ ...shown, processingOptions: { iconScale: 60 } });
  editor().resetEditor();
  restoreFromPreviousPage();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(editor().currentSourceImageId).toBeNull();
});

test('an image counts as unsaved work only if the agent has styled it', async () => {
  const plain = agentPreviewStateToProcessingOptions(DEFAULT_AGENT_PREVIEW_STATE);
  for (const [style, isUnsaved] of [
    [plain, false],
    [{ ...plain, iconScale: 60 }, true],
  ] as const) {
    editor().resetEditor();
    saveImage('ada', style);
    restoreFromPreviousPage();
    await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('source'));
    expect(editor().hasUnsavedChanges).toBe(isUnsaved);
  }
});

test('an image of another user is ignored', async () => {
  saveImage('ben');
  restoreFromPreviousPage();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(editor().currentSourceImageId).toBeNull();
});
