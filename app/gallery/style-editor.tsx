import { StyleEditor } from '@/components/editor/style-editor/StyleEditor';
import { useEditorStore } from '@/stores/editor';
import { loadSampleStyle } from './sample-style';
import { showPage } from './show-page';

// For developers: the style editor alone, at /gallery/style-editor.html. `?language=ja` shows another language.
function Panel() {
  const { processingOptions, setProcessingOptions, selectedBackgroundLayerId, setSelectedBackgroundLayerId } =
    useEditorStore();
  return (
    <div className="flex h-dvh">
      <StyleEditor
        processingOptions={processingOptions}
        onChange={setProcessingOptions}
        selectedBackgroundLayerId={selectedBackgroundLayerId}
        onSelectedBackgroundLayerChange={setSelectedBackgroundLayerId}
        onPositionChange={() => {}}
      />
      <pre className="flex-1 overflow-auto p-4 font-mono text-fg-muted text-meta">
        {JSON.stringify(processingOptions, null, 2)}
      </pre>
    </div>
  );
}

loadSampleStyle();

await showPage(Panel);
