import type { MaterialKind } from '@/desktop/shared/materials';
import type { HostBridge } from '../bridge-handlers';
import { sanitizeSuggestedName } from '../native-files/file-names';
import { assertExpectedNamespace } from '../store/account';
import { assertBytes } from './assertions';
import type { DesktopIpcOptions } from './options';

const KINDS: readonly unknown[] = ['ai', 'export', 'uploaded'] satisfies MaterialKind[];

export function registerMaterialHandlers(bridge: HostBridge, { store, files }: DesktopIpcOptions): void {
  bridge.handle('desktop:materials:import-files', () => files.importMaterialFiles());
  bridge.handle('desktop:materials:import-bytes', (request) => {
    const { expectedNamespace, data, mimeType, kind, displayName, generationMeta, details } = request;
    assertBytes(data);
    assertExpectedNamespace(expectedNamespace, store.getActiveNamespace());
    return store.importMaterialBytes(data, {
      fileName: sanitizeSuggestedName(request.fileName, 'material.png'),
      mimeType,
      kind: KINDS.includes(kind) ? kind : undefined,
      displayName,
      generationMeta,
      details,
    });
  });
  bridge.handle('desktop:materials:list', (selection) => store.selectMaterials(selection));
  bridge.handle('desktop:materials:touch', ({ id }) => store.touchMaterial(id));
  bridge.handle('desktop:materials:update-generation-meta', ({ id, generationMeta }) =>
    store.updateMaterialGenerationMeta(id, generationMeta),
  );
  bridge.handle('desktop:materials:rename', ({ id, displayName }) => store.renameMaterial(id, displayName));
  bridge.handle('desktop:materials:delete', async ({ id }) => ({ deleted: await store.deleteMaterial(id) }));
}
