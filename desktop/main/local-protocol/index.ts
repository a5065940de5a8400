// Serves what pages load from this machine: the pages themselves, the user's images, and the files of neural networks.
import type { Shell } from '@/desktop/shell/types';
import { DESKTOP_RENDERER_PROTOCOL } from '../configuration';
import type { DesktopModelManager } from '../model-manager/model-manager';
import type { DesktopStore } from '../store/desktop-store';
import { createMaterialResponse } from './material-files';
import { createModelFileResponse } from './model-files';
import { createPageFileResponse } from './page-files';
import { decodePath, notFound } from './responses';
import { MaterialThumbnails } from './thumbnails';

const LOCAL_PROTOCOL = 'glimbra-local';

type ModelFiles = Pick<DesktopModelManager, 'resolveCachedFile'>;

/** Must be called before the application is ready. */
export function registerLocalProtocolScheme({ schemes }: Pick<Shell, 'schemes'>): void {
  schemes.register([DESKTOP_RENDERER_PROTOCOL, LOCAL_PROTOCOL]);
}

export function registerLocalProtocolHandler(
  shell: Pick<Shell, 'app' | 'images' | 'schemes'>,
  store: Pick<DesktopStore, 'getMaterialAssetPath' | 'smallImages'>,
  modelManager: ModelFiles,
): void {
  const applicationFolder = shell.app.folder('application');
  const thumbnails = new MaterialThumbnails(shell, store.smallImages);
  shell.schemes.handle(DESKTOP_RENDERER_PROTOCOL, (request) => createPageFileResponse(request, applicationFolder));
  shell.schemes.handle(LOCAL_PROTOCOL, async (request) => {
    const url = new URL(request.url);
    switch (url.hostname) {
      case 'material':
        return createMaterialResponse(request, store, thumbnails);
      case 'model': {
        const file = await findModelFile(url, modelManager);
        return file === null ? notFound() : createModelFileResponse(request, file);
      }
      default:
        return notFound();
    }
  });
}

async function findModelFile({ pathname }: URL, modelManager: ModelFiles): Promise<string | null> {
  const [modelId, version, fileName, ...rest] = pathname.split('/').filter(Boolean).map(decodePath);
  if (!modelId || !version || !fileName || rest.length > 0) return null;
  return modelManager.resolveCachedFile(modelId, version, fileName);
}
