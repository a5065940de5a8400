import { useEffect } from 'react';
import { scheduleAfterPageSettled } from '@/client/page/settled';
import { loadUnsavedWorkDialog } from '@/components/frame';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/**
 * Saving and exporting need nobody: their code is loaded soon after the editor, so that they also work without a
 * connection, and when a newer version has taken the place of this one.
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
    import('../export-options/ReactNativeAppNameDialog'),
    import('../size-selector/IconSizeSelectorDialog'),
    loadUnsavedWorkDialog(),
    ...(isDesktopRuntime() ? [] : [import('../export/download-icon-pack'), import('../export/remember-in-page')]),
  ]);
