import '@/app/fonts.css';
import '@/app/root.css';
import { createRoot } from 'react-dom/client';
import { RootLayout } from '@/app/layout/RootLayout';
import { getDesktopStatus } from '@/desktop/bridge/client.page';

const root = document.getElementById('root');
const status = await getDesktopStatus();
if (root) {
  createRoot(root).render(
    <RootLayout>
      <p className="p-6">{status ? `Glimbra ${status.appVersion} on ${status.platform}` : 'Glimbra'}</p>
    </RootLayout>,
  );
}
