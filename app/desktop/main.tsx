import '@/app/fonts.css';
import '@/app/root.css';
import { createRoot } from 'react-dom/client';
import { getDesktopStatus } from '@/desktop/bridge/client.page';

const root = document.getElementById('root');
const status = await getDesktopStatus();
if (root) {
  createRoot(root).render(
    <p className="p-6">{status ? `Glimbra ${status.appVersion} on ${status.platform}` : 'Glimbra'}</p>,
  );
}
