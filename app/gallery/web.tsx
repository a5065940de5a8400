import '@/app/asian-fonts.css';
import '@/app/fonts.css';
import '@/app/root.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { RootLayout } from '@/app/layout/RootLayout';
import { AIWebSocketProvider } from '@/client/ai/AIWebSocketProvider';
import { CreditsSuccessDialogMount, ShellStoreLoader, SubscriptionLoader } from '@/components/account';
import { IconGenerator, LeaveConfirmation } from '@/components/editor';
import { getAllPresets } from '@/lib/generator/presets';

// For developers: the editor in an ordinary browser, without a host, at /gallery/web.html. The development server
// forwards this page's requests to the service. `workspace=iconset` opens the icon-set workspace.

const PRESETS = getAllPresets();
const NO_MATERIALS = [] as const;

function WebEditor() {
  const workspace = new URLSearchParams(location.search).get('workspace');
  return (
    <AIWebSocketProvider>
      <SubscriptionLoader />
      <ShellStoreLoader />
      <IconGenerator
        initialWorkspaceMode={workspace === 'iconset' ? 'iconset' : 'app-icon'}
        initialPresets={PRESETS}
        session={null}
        initialRecentMaterials={NO_MATERIALS}
        initialSubscription={null}
        initialAuthConfig={null}
        initialAIResults={null}
        desktopPlatform="linux"
      />
      <CreditsSuccessDialogMount />
    </AIWebSocketProvider>
  );
}

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RootLayout>
        <WebEditor />
        <LeaveConfirmation />
      </RootLayout>
    </StrictMode>,
  );
}
