import { createRoot } from 'react-dom/client';
import '@/app/root.css';
import { loadDesktopImageBlob } from '@/client/images/desktop-images';
import { setStoredImageLoader } from '@/lib/generator/load-image';
import { DesktopExportWorkerPage } from './DesktopExportWorkerPage';

setStoredImageLoader(loadDesktopImageBlob);

const root = document.getElementById('root');
if (root) createRoot(root).render(<DesktopExportWorkerPage />);
