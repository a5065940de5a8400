import '@/app/fonts.css';
import '@/app/root.css';
import { createRoot } from 'react-dom/client';

const root = document.getElementById('root');
if (root) createRoot(root).render(<p>Glimbra</p>);
