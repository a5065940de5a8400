import { useEffect } from 'react';
import { scheduleAfterPageSettled } from '@/client/page/settled';
import { loadUnsavedWorkDialog } from '@/components/frame';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/**
 * Preloads the code for importing, styling, saving and exporting an image soon after the editor has loaded. These
 * features then also work offline, and after a newer version has replaced this one.
 */
export function useCodePreload(): void {
  useEffect(
    () =>
      scheduleAfterPageSettled(() => {
        loadCode().catch((error) => console.warn('Failed to preload code:', error));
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
