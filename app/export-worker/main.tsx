import { createRoot } from 'react-dom/client';
import '@/app/root.css';
import { setDisplayImageResolver } from '@/lib/generator/load-image';
import { resolveDesktopDisplayImage } from '@/lib/images/desktop-images';
import { DesktopExportWorkerPage } from './DesktopExportWorkerPage';

setDisplayImageResolver(resolveDesktopDisplayImage);

const root = document.getElementById('root');
if (root) createRoot(root).render(<DesktopExportWorkerPage />);
