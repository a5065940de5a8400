import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { RootLayout } from '@/app/layout/RootLayout';
import { getAllPresets } from '@/lib/generator/presets';
import { DesktopShell } from './DesktopShell';
import { DesktopStartupScreenDismiss } from './startup-screen';

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RootLayout>
        <DesktopStartupScreenDismiss />
        <DesktopShell initialPresets={getAllPresets()} suppressInitialLoadingScreen />
      </RootLayout>
    </StrictMode>,
  );
}
