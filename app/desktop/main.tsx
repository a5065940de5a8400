import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { RootLayout } from '@/app/layout/RootLayout';
import { getAllPresets } from '@/lib/generator/presets';
import { DesktopShell } from './DesktopShell';
import { DESKTOP_STARTUP_READY_EVENT, DesktopStartupScreenDismiss } from './startup-screen';

addEventListener(DESKTOP_STARTUP_READY_EVENT, () => import('../asian-fonts.css'), { once: true });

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
