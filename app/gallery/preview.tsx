import { useMemo, useState } from 'react';
import { PlatformSelector } from '@/components/editor/platforms/PlatformSelector';
import { PreviewPanel } from '@/components/editor/preview/PreviewPanel';
import { IconSizeSelectorDialog } from '@/components/editor/size-selector/IconSizeSelectorDialog';
import { StyleEditor } from '@/components/editor/style-editor/StyleEditor';
import { Button } from '@/components/ui';
import logo from '@/components/ui/logo.svg';
import { getAllPresets } from '@/lib/generator/presets';
import { useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';
import { loadSampleStyle } from './sample-style';
import { showPage } from './show-page';

const presets = getAllPresets();
const searchParams = new URLSearchParams(location.search);
const image = searchParams.get('image') ?? logo;
const DOCK_HEIGHT = Number(searchParams.get('dock') ?? 420);
const report = () => console.info('This button works only in the editor');
const FILE_ACTIONS = {
  onOpenEdit: report,
  onSaveEdit: report,
  onExportPng: report,
};

// For developers: the preview, platforms and sizes, at /gallery/preview.html. `?language=ja` shows another language.
function Panels() {
  const editor = useEditorStore();
  const ui = useUiStore();
  const { selectedPresets } = editor;
  const shownPresets = useMemo(
    () => (searchParams.has('platforms') ? presets.filter(({ name }) => selectedPresets.includes(name)) : []),
    [selectedPresets],
  );
  const [isChoosingSizes, setIsChoosingSizes] = useState(false);
  return (
    <div className="flex h-dvh">
      <div className="flex min-w-0 flex-1 flex-col pt-12">
        <div className="min-h-0 flex-1">
          <PreviewPanel
            imagePreview={image}
            processingOptions={editor.processingOptions}
            onProcessingOptionsChange={editor.setProcessingOptions}
            previewBackground={ui.previewBackground}
            onPreviewBackgroundChange={ui.setPreviewBackground}
            selectedBackgroundLayerId={editor.selectedBackgroundLayerId}
            selectedPresets={shownPresets}
            aiGeneratorHeight={DOCK_HEIGHT}
            currentMaterialId="sample"
            {...(searchParams.has('all') && FILE_ACTIONS)}
            hideFileMenu={!searchParams.has('menu')}
          />
        </div>
        <div className="shrink-0 border-line border-t bg-panel" style={{ height: DOCK_HEIGHT }} />
      </div>
      <StyleEditor
        processingOptions={editor.processingOptions}
        onChange={editor.setProcessingOptions}
        selectedBackgroundLayerId={editor.selectedBackgroundLayerId}
        onSelectedBackgroundLayerChange={editor.setSelectedBackgroundLayerId}
        onPositionChange={() => {}}
      />
      <aside className="flex w-sidebar flex-col border-line border-l bg-panel">
        <div className="min-h-0 flex-1 overflow-y-auto">
          <PlatformSelector
            presets={presets}
            selectedPresets={editor.selectedPresets}
            onTogglePreset={editor.togglePreset}
          />
        </div>
        <Button className="m-4" onClick={() => setIsChoosingSizes(true)}>
          Sizes
        </Button>
      </aside>
      <IconSizeSelectorDialog
        open={isChoosingSizes}
        onOpenChange={setIsChoosingSizes}
        selectedPresets={editor.selectedPresets}
        presets={presets}
        selectedSizes={editor.selectedSizes}
        onSelectedSizesChange={editor.setSelectedSizes}
        customSizes={editor.customSizes}
        onCustomSizesChange={editor.setCustomSizes}
      />
    </div>
  );
}

loadSampleStyle();
useEditorStore.getState().setSelectedPresets(['flutter', 'macos', 'ios', 'android']);
await showPage(Panels);
