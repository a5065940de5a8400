import '@/app/asian-fonts.css';
import '@/app/fonts.css';
import '@/app/root.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { StyleEditor } from '@/components/editor/style-editor/StyleEditor';
import { TooltipProvider } from '@/components/ui';
import { SUPPORTED_LANGUAGES } from '@/i18n';
import { loadDictionary } from '@/i18n/load-dictionary';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useEditorStore } from '@/stores/editor';
import { loadSampleStyle } from './sample-style';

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

const asked = new URLSearchParams(location.search).get('language');
const language = Object.values(SUPPORTED_LANGUAGES).find(({ code }) => code === asked)?.code ?? 'en';
document.documentElement.lang = language;
const t = await loadDictionary(language);
const root = document.getElementById('root');
if (root)
  createRoot(root).render(
    <StrictMode>
      <TestLanguage language={language} t={t}>
        <TooltipProvider>
          <Panel />
        </TooltipProvider>
      </TestLanguage>
    </StrictMode>,
  );
