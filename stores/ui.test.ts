import { beforeEach, expect, test } from 'vitest';
import { useUiStore } from './ui';

const ui = useUiStore.getState;
const restart = async () => {
  const saved = localStorage.getItem('glimbra-ui') ?? '';
  useUiStore.setState(useUiStore.getInitialState());
  localStorage.setItem('glimbra-ui', saved);
  await useUiStore.persist.rehydrate();
};

beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState());
  localStorage.clear();
});

test('the side of the style editor and the preview ground survive a restart, and nothing else', async () => {
  ui().setPreviewBackground('black');
  ui().setStyleEditorPosition('left');
  ui().setSidebarCollapsed(true);
  ui().setAiGeneratorHeight(300);
  ui().openDialog('credits');
  expect(JSON.parse(localStorage.getItem('glimbra-ui') ?? '').state).toEqual({
    styleEditorPosition: 'left',
    previewBackground: 'black',
  });
  await restart();
  expect(ui()).toEqual({ ...useUiStore.getInitialState(), styleEditorPosition: 'left', previewBackground: 'black' });
});

test.each([
  '{',
  '{"state":{"previewBackground":"plaid","isSidebarCollapsed":true},"version":0}',
  '{"state":[],"version":0}',
])('what web storage holds may be damaged: %s', async (saved) => {
  localStorage.setItem('glimbra-ui', saved);
  await restart();
  expect(ui()).toEqual(useUiStore.getInitialState());
});

test('choosing references closes all other dialogs; closing all keeps what the library was opened for', () => {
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
