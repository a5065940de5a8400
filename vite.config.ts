import { resolve } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { offlineIconsPlugin } from './scripts/build/offline-icons.ts';

const from = (path: string) => resolve(import.meta.dirname, path);

// One build makes three outputs: the pages, the host, and the script that gives pages their bridge.
export default defineConfig({
  root: 'app',
  publicDir: '../public',
  plugins: [react(), tailwindcss(), offlineIconsPlugin()],
  resolve: { tsconfigPaths: true },
  server: { host: '127.0.0.1' },
  worker: { format: 'es' },
  builder: {},
  environments: {
    client: {
      build: {
        outDir: '../dist/pages',
        emptyOutDir: true,
        rolldownOptions: { input: { desktop: from('app/desktop/index.html') } },
      },
    },
    host: {
      consumer: 'server',
      build: {
        ssr: true,
        target: 'node20',
        outDir: '../dist/host',
        emptyOutDir: true,
        rolldownOptions: { input: { main: from('desktop/main/main.ts') } },
      },
    },
    bridge: {
      consumer: 'client',
      build: {
        outDir: '../dist/host',
        emptyOutDir: false,
        copyPublicDir: false,
        rolldownOptions: {
          input: { bridge: from('desktop/bridge/bridge.page.ts') },
          output: { format: 'iife', entryFileNames: '[name].js' },
        },
      },
    },
  },
});
