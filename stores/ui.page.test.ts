import { beforeEach, expect, test } from 'vitest';
import { useUiStore } from './ui';

const ui = useUiStore.getState;

const fresh = JSON.parse(JSON.stringify(useUiStore.getInitialState()));

/** Resolves to the store's state after the next page load. */
async function restart() {
  const here = import.meta.url;
  const url = new URL(`ui.ts?load=${crypto.randomUUID()}`, here).href;
  const next: typeof import('./ui') = await import(/* @vite-ignore */ url);
  return JSON.parse(JSON.stringify(next.useUiStore.getState()));
}

beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState());
  localStorage.clear();
});

test('only the position of the style editor and the preview background survive a restart', async () => {
  ui().setPreviewBackground('black');
  ui().setStyleEditorPosition('left');
  ui().setSidebarCollapsed(true);
  ui().setAiGeneratorHeight(300);
  ui().openDialog('credits');
  const saved = { styleEditorPosition: 'left', previewBackground: 'black' };
  expect(JSON.parse(localStorage.getItem('glimbra-ui') ?? '')).toEqual(saved);
  expect(await restart()).toEqual({ ...fresh, ...saved });
});

test.each(['{', '{"previewBackground":"plaid","isSidebarCollapsed":true}', 'null'])(
  'the defaults apply when web storage contains the damaged entry %s',
  async (saved) => {
    localStorage.setItem('glimbra-ui', saved);
    expect(await restart()).toEqual(fresh);
  },
);

test('choosing references closes all other dialogs, and closing all dialogs keeps the references', () => {
  const callback = () => {};
  ui().openDialog('userSettings');
  ui().openMaterialsForReferences(callback, ['a.png']);
  expect(Object.entries(ui().dialogs).filter(([, isOpen]) => isOpen)).toEqual([['materialsLibrary', true]]);

  ui().openAIEditDialog('a.png', 'img_1', 'set_1', 'A');
  ui().openAIEditDialog('b.png', 'img_2', null, null);
  expect(ui().aiEditDialog).toEqual({
    open: true,
    imageUrl: 'b.png',
    imageId: 'img_2',
    setId: null,
    displayName: null,
  });
  ui().openSegmentDialog('a.png', 'img_1', null, 'ai_generated', '');
  expect(ui().segmentDialog.existingSetId).toBeNull();

  ui().closeAllDialogs();
  expect(ui()).toEqual({
    ...useUiStore.getInitialState(),
    materialsLibraryMode: 'multi',
    referenceSelectCallback: callback,
    initialSelectedUrls: ['a.png'],
  });
});
