import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { dispatchUserSignOut } from '@/client/account/sign-out-event';
import { applyEditorSnapshot, captureEditorSnapshot } from '@/client/editor/editor-snapshot';
import { renameLibraryMaterial } from '@/client/materials/library/library-actions';
import { dispatchMaterialDeleted, dispatchMaterialStored } from '@/client/materials/material-events';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { Dialog, DialogContent, DialogTitle, Popover, PopoverContent, PopoverTrigger } from '@/components/ui';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial } from '@/desktop/bridge/testing/samples.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';
import { savePrivacyChoices } from '@/lib/preferences/user-preferences';
import { paintImage } from '@/lib/testing/test-images';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useToast } from '@/stores/toast';
import { selectEditorMaterial, showChosenImages } from '../import/current-image';
import { EditorUndo } from './EditorUndo';

const editor = useEditorStore.getState;
const scale = () => editor().processingOptions.iconScale;
const image = (id: string) => ({ id, file: null, preview: `${id}.png`, sourceUrl: `${id}.png` });

beforeEach(() => editor().resetEditor());
afterEach(() => vi.restoreAllMocks());

async function show(isActive = true, userIdAtStart: string | null = null) {
  const draw = (active: boolean, userId: string | null = null) => (
    <>
      <EditorUndo isActive={active} userId={userId} />
      <input aria-label="Name" defaultValue="x" />
      <p contentEditable suppressContentEditableWarning>
        Notes
      </p>
      <button type="button">Button</button>
    </>
  );
  const screen = await render(draw(isActive, userIdAtStart));
  return {
    screen,
    setActive: (active: boolean) => screen.rerender(draw(active)),
    signIn: (userId: string) => screen.rerender(draw(true, userId)),
  };
}

/** Makes one change as the user would, and waits until it is rendered. */
const change = async (run: () => void) => {
  run();
  await new Promise(requestAnimationFrame);
};

test('the undo and redo keys restore states without recording new ones', async () => {
  await show();
  await change(() => editor().updateIconScale(80));
  await change(() => {
    editor().updateIconScale(90);
    editor().setUploadedImages([image('a'), image('b')]);
    editor().setCurrentImageIndex(1);
  });
  const images = editor().uploadedImages;
  editor().setError('Failed');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor()).toMatchObject({ uploadedImages: [], currentImageIndex: 0, error: null, hasUnsavedChanges: true });
  expect(scale()).toBe(80);
  await userEvent.keyboard('{Meta>}{Shift>}Z{/Shift}{/Meta}');
  expect(editor()).toMatchObject({ uploadedImages: images, currentImageIndex: 1 });
  expect(editor().uploadedImages).not.toBe(images);
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect(scale()).toBe(100);
  await userEvent.keyboard('{Control>}yy{/Control}');
  expect(scale()).toBe(90);
  dispatchEvent(new KeyboardEvent('keydown', { key: 'я', keyCode: 90, ctrlKey: true })); // the Russian Z key
  expect(scale()).toBe(80);
});

test('undo leaves the layer selected whose change it reverts', async () => {
  await show();
  await change(() => editor().setSelectedBackgroundLayerId('top'));
  await change(() => editor().updateIconScale(80));
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor().selectedBackgroundLayerId).toBe('top');
});

test('the undo key is ignored when there is nothing to undo, in text fields and while the editor is hidden', async () => {
  const { screen, setActive } = await show();
  const passed: boolean[] = [];
  const listen = (event: KeyboardEvent) => event.key === 'z' && passed.push(event.defaultPrevented);
  document.addEventListener('keydown', listen);
  await userEvent.keyboard('{Control>}z{/Control}');
  await change(() => editor().updateIconScale(80));
  for (const element of [screen.getByLabelText('Name'), screen.getByText('Notes')]) {
    await element.click();
    await userEvent.keyboard('{Control>}z{/Control}');
  }
  await screen.getByRole('button').click();
  await userEvent.keyboard('{Control>}{Alt>}z{/Alt}{/Control}');
  await setActive(false);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect([scale(), passed]).toEqual([80, [false, false, false, false, false]]);
  await setActive(true);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect([scale(), passed.length]).toEqual([100, 5]);
  document.removeEventListener('keydown', listen);
});

test('undo is disabled behind a dialog, but not beside a popover', async () => {
  await show();
  await change(() => editor().updateIconScale(80));
  const dialog = await render(
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Library</DialogTitle>
      </DialogContent>
    </Dialog>,
  );
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(scale()).toBe(80);
  await dialog.unmount();
  await render(
    <Popover open>
      <PopoverTrigger>Colour</PopoverTrigger>
      <PopoverContent>Palette</PopoverContent>
    </Popover>,
  );
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(scale()).toBe(100);
});

test('a deleted image is removed from the editor, and undo never restores it', async () => {
  await show();
  await change(() => {
    editor().setUploadedImages([image('mat_1')]);
    editor().setCurrentSourceImageId('mat_1');
  });
  await change(() => editor().updateIconScale(80));
  dispatchMaterialDeleted('mat_2', 'uploaded');
  expect(editor().uploadedImages).toHaveLength(1);
  await change(() => dispatchMaterialDeleted('mat_1', 'uploaded'));
  expect(editor()).toMatchObject({ uploadedImages: [], currentSourceImageId: null });
  for (const size of [100, 100, 100]) {
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(scale()).toBe(size);
    expect(editor()).toMatchObject({ uploadedImages: [], currentSourceImageId: null });
  }
  const { result } = await renderHook(() => useToast());
  expect(result.current.toasts).toMatchObject([{ title: 'Image deleted', duration: 3000 }]);
});

test.each([
  ['its cloud id while the editor has its local id', 'mat_1', 'cloud_1'],
  ['its local id while the editor has its cloud id', 'cloud_1', 'mat_1'],
])('an image is removed from the editor when it is deleted by %s', async (_, shownId, deletedId) => {
  await show();
  await change(() => selectEditorMaterial(sampleMaterial({ id: 'mat_1' }).assetUrl, shownId, 'ai'));
  await change(() => editor().updateIconScale(80));
  await change(() => dispatchMaterialDeleted(deletedId, 'ai', { localId: 'mat_1' }));
  expect(editor().uploadedImages).toEqual([]);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect([scale(), editor().uploadedImages]).toEqual([100, []]);
});

test("undo never restores another user's work", async () => {
  await show();
  await change(() => editor().updateIconScale(80));
  await change(dispatchUserSignOut);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(scale()).toBe(80);
  await change(() => editor().updateIconScale(90));
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(scale()).toBe(80);
});

test("signing in replaces a guest's images with copies in every state, without an undo step", async () => {
  const materials: DesktopMaterial[] = [];
  const host = installFakeBridge({
    'materials.list': () => materials,
    'materials.copyFromGuest': (id) => {
      const copy = sampleMaterial({ id: id.replace('guest', 'mat') });
      materials.push(copy);
      return copy;
    },
  });
  const { signIn } = await show();
  const open = (name: string) => {
    const { assetUrl, id } = sampleMaterial({ id: `guest_${name}` });
    return change(() => selectEditorMaterial(assetUrl, id, 'uploaded', name));
  };
  await open('Boat');
  await open('Kite');
  await change(() => editor().updateIconScale(80));
  await signIn('ada');
  await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('mat_Kite'));
  const { assetUrl } = sampleMaterial({ id: 'mat_Kite' });
  expect(editor()).toMatchObject({ uploadedImages: [{ preview: assetUrl }], currentSourceImageUrl: assetUrl });
  expect(host.calls('materials.copyFromGuest')).toEqual([['guest_Kite', 'user:ada']]);

  await userEvent.keyboard('{Control>}z{/Control}');
  expect([scale(), editor().currentSourceImageId]).toEqual([100, 'mat_Kite']);
  await userEvent.keyboard('{Control>}z{/Control}');
  await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('mat_Boat'));
  await userEvent.keyboard('{Control>}yy{/Control}');
  expect([scale(), editor().currentSourceImageId]).toEqual([80, 'mat_Kite']);
  expect(host.calls('materials.copyFromGuest')).toHaveLength(2);
});

test("a guest's image that the previous page did not copy is copied by the next one", async () => {
  installFakeBridge({
    'materials.list': () => [],
    'materials.copyFromGuest': () => sampleMaterial({ id: 'mat_Kite' }),
  });
  const { assetUrl, id } = sampleMaterial({ id: 'guest_Kite' });
  selectEditorMaterial(assetUrl, id, 'uploaded', 'Kite');
  await show(true, 'ada');
  await vi.waitFor(() => expect(editor().currentSourceImageId).toBe('mat_Kite'));
});

test.each([
  ['imported', (url: string) => showChosenImages([{ ...image('local-1'), preview: url, sourceUrl: url }], {})],
  ['selected from the recent materials', (url: string) => selectEditorMaterial(url, 'local-1', 'uploaded', 'Moon')],
])('in the web edition, an image that a guest has %s is uploaded once after they sign in', async (_, open) => {
  await clearPageDatabases();
  localStorage.clear();
  let choice = 'false';
  const uploads = vi.fn(() => Response.json({}, { status: 415 }));
  const realFetch = window.fetch;
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const path = String(input).split('?')[0];
    if (path === '/api/user/preferences') return Response.json({ preferences: { privacy_cloud_sync: choice } });
    if (path === '/api/upload/by-hash') return Response.json({ found: false });
    return path === '/api/upload' ? uploads() : realFetch(input, options);
  });
  const signInAs = async (userId: string) => {
    useSessionStore.getState().setSession(sampleSession(userId));
    await signIn(userId);
  };
  useSessionStore.getState().setInitialized();
  const { signIn } = await show();
  await change(() => open(paintImage(8, 8, (context) => context.fillRect(0, 0, 4, 4))));
  await signInAs('ada');
  await expect.poll(isCloudSyncAllowed).toBe(false);
  await change(() => editor().updateIconScale(80));
  expect(uploads).not.toHaveBeenCalled();

  choice = 'true';
  await savePrivacyChoices({ cloudSyncEnabled: true }, true);
  await expect.poll(() => uploads.mock.calls.length).toBe(1);
  const stored = { id: 'up_1', url: '/api/static/image/up_1.png', displayName: 'Moon' };
  uploads.mockImplementation(() => Response.json({ cloudSynced: true, image: { ...stored, imageUrl: stored.url } }));
  // A rejected upload isn't retried forever.
  await change(() => editor().updateIconScale(90));
  expect(uploads).toHaveBeenCalledOnce();

  await signInAs('eve');
  await expect.poll(() => editor().uploadedImages).toMatchObject([{ id: 'up_1', preview: stored.url }]);
  expect(editor().currentSourceImageUrl).toBe(stored.url);
  useSessionStore.getState().reset();
});

test('an image gets the id and URL of its stored copy in every state, without an undo step', async () => {
  await show();
  const formerUrl = 'data:image/png;base64,eA==';
  const local = { id: 'local-1', file: null, preview: formerUrl, sourceUrl: formerUrl };
  await change(() => showChosenImages([local], { sourceId: local.id }));
  await change(() => editor().updateIconScale(80));
  const url = '/api/static/image/up_1.png';
  await change(() => dispatchMaterialStored({ id: 'up_1', url, displayName: 'Moon', formerUrl }));
  const stored = { currentSourceImageId: 'up_1', currentSourceImageUrl: url, uploadedImages: [{ id: 'up_1' }] };
  expect(editor()).toMatchObject(stored);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(scale()).toBe(100);
  expect(editor()).toMatchObject(stored);
});

test.each([
  ['on this device', sampleMaterial({ id: 'mat_Kite' }).assetUrl, null],
  ['in the account', '/api/static/image/cloud_Kite.png', 'cloud_Kite'],
])('a restored image %s gets its name back in every state, without an undo step', async (_, url, sourceId) => {
  const kite = sampleMaterial({ id: 'mat_Kite', displayName: 'Kite' });
  installFakeBridge({ 'materials.list': () => [kite], 'sync.getMaterialByRemoteId': kite });
  await show();
  const image = { currentSourceImageUrl: url, currentSourceImageId: sourceId, currentAiImageId: 'ai_1' };
  await change(() => applyEditorSnapshot({ ...captureEditorSnapshot(), ...image }));
  await vi.waitFor(() => expect(editor().uploadedImages).toMatchObject([{ displayName: 'Kite' }]));
  expect(editor()).toMatchObject(image);
  await change(() => editor().updateIconScale(80));
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor()).toMatchObject({ uploadedImages: [{ displayName: 'Kite' }], processingOptions: { iconScale: 100 } });
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor().uploadedImages, 'nobody has done what brought it back').toHaveLength(1);
});

const kite = sampleMaterial({ id: 'mat_Kite', remoteId: 'cloud_Kite' });

test.each([
  ['the id that the editor has', 'mat_Kite', 'mat_Kite'],
  ['its cloud id while the editor has its local id', 'mat_Kite', 'cloud_Kite'],
  ['its local id while the editor has its cloud id', 'cloud_Kite', 'mat_Kite'],
])('an image that is renamed by %s gets its new name in every state, without an undo step', async (_, shown, id) => {
  installFakeBridge({ 'materials.rename': kite, 'sync.getMaterialByRemoteId': kite });
  await show();
  await change(() => selectEditorMaterial(`${shown}.png`, shown, 'uploaded', 'IMG_1'));
  await change(() => editor().updateIconScale(80));
  await change(() => selectEditorMaterial('mat_Moon.png', 'mat_Moon', 'uploaded', 'Moon'));
  await renameLibraryMaterial(id, 'uploaded', 'Kite');
  await change(() => {});
  expect(editor().uploadedImages).toMatchObject([{ displayName: 'Moon' }]);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor()).toMatchObject({ uploadedImages: [{ displayName: 'Kite' }], processingOptions: { iconScale: 80 } });
  await renameLibraryMaterial(id, 'uploaded', 'Dragon');
  await change(() => {});
  expect(editor().uploadedImages).toMatchObject([{ displayName: 'Dragon' }]);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor()).toMatchObject({
    uploadedImages: [{ displayName: 'Dragon' }],
    processingOptions: { iconScale: 100 },
  });
});
