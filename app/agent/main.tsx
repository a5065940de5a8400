import './agent.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { RootLayout } from '@/app/layout/RootLayout';
import { AgentPage } from './AgentPage';

void import('../asian-fonts.css');

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RootLayout>
        <AgentPage />
      </RootLayout>
    </StrictMode>,
  );
}
