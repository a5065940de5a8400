import '@/app/fonts.css';
import '@/app/root.css';
import { StrictMode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { IconSizeSelectorDialog, PlatformSelector } from '@/components/editor';
import { Button, TooltipProvider } from '@/components/ui';
import { SUPPORTED_LANGUAGES } from '@/i18n';
import { loadDictionary } from '@/i18n/load-dictionary';
import { TestLanguage } from '@/i18n/TestLanguage';
import { getAllPresets } from '@/lib/generator/presets';
import { useEditorStore } from '@/stores/editor';

const presets = getAllPresets();

// For developers: the preview, the platforms and their sizes, at /gallery/preview.html. `?language=ja` shows another language.
function Panels() {
  const editor = useEditorStore();
  const [isChoosingSizes, setIsChoosingSizes] = useState(false);
  return (
    <div className="flex h-dvh">
      <div className="flex-1" />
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

useEditorStore.getState().setSelectedPresets(['flutter', 'macos', 'ios', 'android']);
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
          <Panels />
        </TooltipProvider>
      </TestLanguage>
    </StrictMode>,
  );
