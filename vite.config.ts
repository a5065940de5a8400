import { cpSync } from 'node:fs';
import { resolve } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { offlineIconsPlugin } from './scripts/build/offline-icons.ts';
import { pageAddressesPlugin } from './scripts/build/page-addresses.ts';
import { requiredPackagesPlugin } from './scripts/build/required-packages.ts';
import { webPageServicePlugin } from './scripts/build/web-page-service.ts';

const from = (path: string) => resolve(import.meta.dirname, path);

/** The host looks for its pictures beside its script. */
const copyHostAssets: Plugin = {
  name: 'copy-host-assets',
  applyToEnvironment: (environment) => environment.name === 'host',
  writeBundle: () => cpSync(from('desktop/main/assets'), from('dist/host/assets'), { recursive: true }),
};

/**
 * Engines that others make keep their names, below `/wasm/`. Workers are built by themselves: with the same names, both
 * builds mean one file.
 */
const assetFileNames = ({ names }: { names: string[] }) =>
  /^(ort|vtracer).*\.wasm$/.test(names[0] ?? '') ? 'wasm/[name][extname]' : 'assets/[name]-[hash][extname]';

/** As `components/account/agent-mode.ts` reads it in the pages. Without it, no code of the agent's page is built. */
const isAgentModeBuilt = process.env.VITE_GLIMBRA_AGENT_MODE?.trim().toLowerCase() === 'true';

// One build makes three outputs: the pages, the host, and the script that gives pages their bridge.
export default defineConfig({
  root: 'app',
  publicDir: '../public',
  envPrefix: ['VITE_', 'NEXT_PUBLIC_'],
  plugins: [
    react(),
    tailwindcss(),
    offlineIconsPlugin(),
    pageAddressesPlugin(),
    requiredPackagesPlugin(),
    webPageServicePlugin(),
    copyHostAssets,
  ],
  resolve: { tsconfigPaths: true },
  server: { host: '127.0.0.1' },
  worker: { format: 'es', rolldownOptions: { output: { assetFileNames } } },
  // Found late, in the middle of their first use, they would reload the page.
  optimizeDeps: {
    include: [
      'onnxruntime-web/jspi',
      'vtracer-wasm',
      '@jsquash/avif/codec/enc/avif_enc.js',
      '@jsquash/avif/meta',
      'gifuct-js',
      'svg2ttf',
      'svgpath',
      'idb',
    ],
  },
  builder: {},
  environments: {
    client: {
      build: {
        outDir: '../dist/.desktop-renderer',
        emptyOutDir: true,
        rolldownOptions: {
          input: {
            desktop: from('app/desktop/index.html'),
            'export-worker': from('app/export-worker/index.html'),
            ...(isAgentModeBuilt && { agent: from('app/agent/index.html') }),
          },
          output: { assetFileNames },
        },
      },
    },
    host: {
      consumer: 'server',
      resolve: { noExternal: ['culori', 'msgpackr'] }, // built in, they load faster
      build: {
        ssr: true,
        target: 'node20',
        outDir: '../dist/host',
        emptyOutDir: true,
        copyPublicDir: false,
        rolldownOptions: {
          input: { main: from('desktop/main/main.ts') },
          // All in one folder, so that each part finds the files beside the script.
          output: { chunkFileNames: '[name]-[hash].js' },
        },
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
