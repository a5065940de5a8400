import { Download } from 'lucide-react';
import { UnifiedMaterialPanel, type UnifiedMaterialPanelProps } from '@/components/materials';
import { Badge, Button, dialogOnDemand, Notice, onDemand, useMountOnFirstOpen } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { isReactNativePreset } from '@/lib/generator/preset-support/export-metadata';
import type { PlatformPreset } from '@/lib/generator/presets';
import { cn } from '@/lib/utils/cn';
import { useCanExport, useCurrentPreviewUrl, useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';
import { useIconPackExport } from '../export/use-icon-pack-export';
import { selectEditorMaterial } from '../import/current-image';
import { useImageImport } from '../import/use-image-import';

const PlatformSelector = onDemand(async () => (await import('../platforms/PlatformSelector')).PlatformSelector);
const ExportOptions = onDemand(async () => (await import('../export-options/ExportOptions')).ExportOptions);
const ReactNativeAppNameDialog = dialogOnDemand(
  async () => (await import('../export-options/ReactNativeAppNameDialog')).ReactNativeAppNameDialog,
);

type MaterialProps = Omit<
  UnifiedMaterialPanelProps,
  'selectedImageUrl' | 'onSelectMaterial' | 'onUpload' | 'onOpenLibrary'
>;

/** From top to bottom: the recent materials, the platforms and the export. */
export function SidebarContent({ presets, ...materials }: MaterialProps & { presets: readonly PlatformPreset[] }) {
  return (
    <>
      <RecentMaterials {...materials} />
      <Platforms presets={presets} />
      <ExportFooter presets={presets} />
    </>
  );
}

function RecentMaterials(props: MaterialProps) {
  const sourceUrl = useEditorStore(({ currentSourceImageUrl }) => currentSourceImageUrl);
  const previewUrl = useCurrentPreviewUrl();
  const { importFiles } = useImageImport();
  return (
    <div data-tutorial-id="tutorial-materials-panel" className="min-h-32 shrink-0 border-line border-b">
      <UnifiedMaterialPanel
        {...props}
        selectedImageUrl={sourceUrl || previewUrl}
        onSelectMaterial={selectEditorMaterial}
        onUpload={importFiles}
        onOpenLibrary={() => useUiStore.getState().openDialog('materialsLibrary')}
      />
    </div>
  );
}

interface PresetsProps {
  readonly presets: readonly PlatformPreset[];
}

function Platforms({ presets }: PresetsProps) {
  const selectedPresets = useEditorStore((editor) => editor.selectedPresets);
  const togglePreset = useEditorStore((editor) => editor.togglePreset);
  return (
    <div data-tutorial-id="tutorial-platform-selector" className="min-h-50 flex-1 overflow-y-auto">
      <PlatformSelector presets={presets} selectedPresets={selectedPresets} onTogglePreset={togglePreset} />
    </div>
  );
}

function ExportFooter({ presets }: PresetsProps) {
  const { processingOptions, setProcessingOptions, selectedPresets, error } = useEditorStore();
  const { startExport, appName } = useIconPackExport(presets);
  const isAppNameMounted = useMountOnFirstOpen(appName.dialogProps.open);
  return (
    <div className="toast-floor shrink-0 border-line border-t">
      {error && <Notice className="mx-4 mt-3">{error}</Notice>}
      <div data-tutorial-id="tutorial-export-options">
        <ExportOptions
          processingOptions={processingOptions}
          onProcessingOptionsChange={setProcessingOptions}
          isOpen={selectedPresets.length > 0}
          onOpenSizeSelector={() => useUiStore.getState().openDialog('sizeSelector')}
          showReactNativeIosAppName={selectedPresets.some(isReactNativePreset)}
          reactNativeIosAppName={appName.storedName}
          onOpenReactNativeIosAppNameDialog={() => appName.openAppNameDialog(false)}
        />
      </div>
      <div
        className={cn(
          'px-4 pb-4 transition-[padding] duration-(--duration-size)',
          selectedPresets.length === 0 && 'pt-4',
        )}
      >
        <ExportButton onClick={startExport} />
      </div>
      {isAppNameMounted && <ReactNativeAppNameDialog {...appName.dialogProps} />}
    </div>
  );
}

function ExportButton({ onClick }: { readonly onClick: () => void }) {
  const t = useLanguage().t.iconGenerator.generate;
  const canExport = useCanExport();
  const isExporting = useEditorStore(({ isGenerating }) => isGenerating);
  const platformCount = useEditorStore(({ selectedPresets }) => selectedPresets.length);
  return (
    <Button
      variant="primary"
      size="action"
      icon={<Download />}
      busy={isExporting}
      disabled={!canExport}
      data-tutorial-id="tutorial-export-button"
      onClick={onClick}
    >
      {isExporting ? t.exporting : t.export}
      {!isExporting && platformCount > 1 && <Badge variant="on-primary">{platformCount}</Badge>}
    </Button>
  );
}
