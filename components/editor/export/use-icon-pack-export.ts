import { useExportTexts, useLanguage } from '@/i18n';
import { type ExportPathOptions, isReactNativePreset } from '@/lib/generator/preset-support/export-metadata';
import type { PlatformPreset } from '@/lib/generator/presets';
import { useEditorStore } from '@/stores/editor';
import { isValidAppName, toPathOptions, useReactNativeAppName } from '../export-options/use-react-native-app-name';
import { exportIconPack } from './export-icon-pack';

/** The action of the Export button, and the app name that it may have to ask for first. */
export function useIconPackExport(presets: readonly PlatformPreset[]) {
  const { t } = useLanguage();
  const texts = { ...t.iconGenerator.generate, ...useExportTexts(), platformNames: t.iconGenerator.platformSelector };
  const runExport = (pathOptions: ExportPathOptions) => exportIconPack({ presets, pathOptions, texts });
  const appName = useReactNativeAppName(runExport);

  const startExport = async () => {
    const { storedName, openAppNameDialog, persistAppName } = appName;
    if (useEditorStore.getState().selectedPresets.some(isReactNativePreset)) {
      if (!isValidAppName(storedName)) return openAppNameDialog(true);
      persistAppName(storedName);
    }
    await runExport(toPathOptions(storedName));
  };

  return { startExport, appName };
}
