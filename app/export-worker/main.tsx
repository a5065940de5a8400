import { createRoot } from 'react-dom/client';
import '@/app/root.css';
import { resolveDesktopDisplayImage } from '@/client/images/desktop-images';
import { setDisplayImageResolver } from '@/lib/generator/load-image';
import { DesktopExportWorkerPage } from './DesktopExportWorkerPage';

setDisplayImageResolver(resolveDesktopDisplayImage);

const root = document.getElementById('root');
if (root) createRoot(root).render(<DesktopExportWorkerPage />);
