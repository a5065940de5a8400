import { useEffect } from 'react';
import { scheduleAfterPageSettled } from '@/client/page/settled';
import { loadUnsavedWorkDialog } from '@/components/frame';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/**
 * Bringing in an image, styling, saving and exporting it need nobody: their code is loaded soon after the editor, so that
 * they also work without a connection, and when a newer version has taken the place of this one.
 */
export function useCodeAtHand(): void {
  useEffect(
    () =>
      scheduleAfterPageSettled(() => {
        loadCode().catch((error) => console.warn('Some code could not be loaded ahead:', error));
      }),
    [],
  );
}

const loadCode = () =>
  Promise.all([
    import('@/lib/generator/pack'),
    import('@/lib/generator/raster').then(({ prepareRendering }) => prepareRendering()),
    import('../style-editor/StyleEditor'),
    import('../export-options/ExportOptions'),
    import('../export-options/ReactNativeAppNameDialog'),
    import('../size-selector/IconSizeSelectorDialog'),
    loadUnsavedWorkDialog(),
    ...(isDesktopRuntime() ? [] : loadCodeWithoutHost()),
  ]);

const loadCodeWithoutHost = () => [
  import('@/client/materials/import-in-page'),
  import('@/client/page-db/materials-db'),
  import('@/client/page-db/pending-uploads'),
  import('@/client/page-db/pending-exports'),
  import('../export/download-icon-pack'),
  import('../export/remember-in-page'),
];
