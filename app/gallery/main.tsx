import '@/app/asian-fonts.css';
import '@/app/fonts.css';
import '@/app/root.css';
import { createRoot } from 'react-dom/client';
import { RootLayout } from '../layout/RootLayout';
import { Gallery } from './Gallery';
import { showStates } from './show-states';

// For developers: every primitive in every state, at /gallery/ on the development server. Not part of the build.
showStates();
const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <RootLayout>
      <Gallery />
    </RootLayout>,
  );
}
