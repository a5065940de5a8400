import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleAnswer, sampleMaterial, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { useCreditsStore } from '@/stores/credits';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useUiStore } from '@/stores/ui';
import { createImageDialogOpeners } from './image-dialogs';

const inCloud = sampleMaterial({
  id: 'mat_1',
  namespace: 'user:ada',
  remoteId: 'cloud-1',
  remoteKind: 'uploaded',
  remoteUrl: '/api/static/image/1',
});

const openTopup = vi.fn();
const log = vi.fn();
let isSignedIn = true;
const open = createImageDialogOpeners({ requireSignIn: () => isSignedIn, openTopup, errorTitle: 'Error' });

beforeEach(() => {
  isSignedIn = true;
  openTopup.mockReset();
  log.mockReset();
  vi.spyOn(console, 'error').mockImplementation(log);
  useUiStore.setState(useUiStore.getInitialState());
  useCreditsStore.getState().reset();
  useSessionStore.getState().setSession(sampleSession('ada'));
  const editor = useEditorStore.getState();
  editor.resetEditor();
  editor.setCurrentSourceImageUrl('a.png');
  editor.setCurrentSourceImageId('mat_1');
});
afterEach(() => vi.restoreAllMocks());

const install = (credits = 100, materials = [inCloud]) =>
  installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'materials.list': materials,
    'api.request': sampleAnswer({ credits }),
  });

type Target = 'aiEditDialog' | 'basicEditDialog' | 'vectorizeDialog' | 'segmentDialog' | 'upscaleDialog';

const OPENERS: readonly [string, () => unknown, Target, object][] = [
  [
    'AI edit',
    () => open.aiEdit('a.png', 'mat_1', '', 'Kite'),
    'aiEditDialog',
    { imageId: 'cloud-1', setId: null, displayName: 'Kite' },
  ],
  ['basic edit', () => open.basicEdit('a.png', 'mat_1'), 'basicEditDialog', { imageId: 'mat_1', displayName: null }],
  ['vectorize', () => open.vectorizeCurrent(), 'vectorizeDialog', { imageUrl: 'a.png', imageId: 'mat_1' }],
  ['segment', () => open.segment('a.png', 'cloud-9', 'ai'), 'segmentDialog', { sourceType: 'ai_generated' }],
  ['segment current', () => open.segmentCurrent(), 'segmentDialog', { imageId: 'cloud-1', sourceType: 'uploaded' }],
  ['upscale', () => open.upscale('a.png', 'cloud-9', 'uploaded', 'Kite'), 'upscaleDialog', { displayName: 'Kite' }],
  ['upscale current', () => open.upscaleCurrent(), 'upscaleDialog', { imageId: 'cloud-1', displayName: 'Rocket' }],
];

test.each(OPENERS)('%s opens on the image as its dialog has to know it', async (_, run, target, expected) => {
  install();
  await run();
  expect(useUiStore.getState()[target]).toMatchObject({ open: true, ...expected });
});

test('what needs the service needs an account; the rest works for guests', async () => {
  install();
  isSignedIn = false;
  for (const [, run] of OPENERS) await run();
  const ui = useUiStore.getState();
  const opened = OPENERS.map(([, , target]) => target).filter((target) => ui[target].open);
  expect(opened).toEqual(['basicEditDialog', 'vectorizeDialog']);
});

test('without credits, an AI edit leads to buying some', async () => {
  install(0);
  await open.aiEdit('a.png', 'mat_1');
  expect([openTopup.mock.calls.length, useUiStore.getState().aiEditDialog.open]).toEqual([1, false]);
});

test.each([
  [() => open.aiEdit('a.png', 'mat_1'), 'material before AI edit', 'aiEditDialog'],
  [() => open.segment('a.png', 'mat_1', 'ai'), 'material before segmentation', 'segmentDialog'],
  [() => open.segmentCurrent(), 'current material before segmentation', 'segmentDialog'],
  [() => open.upscale('a.png', 'mat_1', 'ai'), 'material before upscaling', 'upscaleDialog'],
  [() => open.upscaleCurrent(), 'current material before upscale', 'upscaleDialog'],
] as const)('an image that is gone opens nothing (%#)', async (run, tag, target) => {
  install(100, []);
  await run();
  expect(log.mock.calls).toEqual([[`[Desktop] Failed to prepare ${tag}:`, new Error('Desktop material not found')]]);
  expect(useUiStore.getState()[target].open).toBe(false);
});
