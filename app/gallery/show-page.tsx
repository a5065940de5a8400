import '@/app/asian-fonts.css';
import '@/app/fonts.css';
import '@/app/root.css';
import { type ComponentType, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { TooltipProvider } from '@/components/ui';
import { SUPPORTED_LANGUAGES } from '@/i18n';
import { loadDictionary } from '@/i18n/load-dictionary';
import { TestLanguage } from '@/i18n/testing/TestLanguage';

/** Renders a gallery page, in the language that its URL names, such as `?language=ja`. */
export async function showPage(Page: ComponentType) {
  const requestedLanguage = new URLSearchParams(location.search).get('language');
  const language = Object.values(SUPPORTED_LANGUAGES).find(({ code }) => code === requestedLanguage)?.code ?? 'en';
  document.documentElement.lang = language;
  const t = await loadDictionary(language);
  const root = document.getElementById('root');
  if (!root) return;
  createRoot(root).render(
    <StrictMode>
      <TestLanguage language={language} t={t}>
        <TooltipProvider>
          <Page />
        </TooltipProvider>
      </TestLanguage>
    </StrictMode>,
  );
}
