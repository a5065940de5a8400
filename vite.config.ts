import { cpSync } from 'node:fs';
import { resolve } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { offlineIconsPlugin } from './scripts/build/offline-icons.ts';
import { pageUrlsPlugin } from './scripts/build/page-urls.ts';
import { requiredPackagesPlugin } from './scripts/build/required-packages.ts';
import { webPageServicePlugin } from './scripts/build/web-page-service.ts';

const from = (path: string) => resolve(import.meta.dirname, path);

/** Copies the host's images next to its script, where the host looks for them. */
const copyHostAssets: Plugin = {
  name: 'copy-host-assets',
  applyToEnvironment: (environment) => environment.name === 'host',
  writeBundle: ({ dir = '' }) => cpSync(from('desktop/main/assets'), resolve(dir, 'assets'), { recursive: true }),
};

/**
 * Third-party WebAssembly engines keep their names, below `/wasm/`. Workers are built separately, and with fixed names
 * both builds refer to the same file.
 */
const assetFileNames = ({ names }: { names: string[] }) =>
  /^(ort|vtracer).*\.wasm$/.test(names[0] ?? '') ? 'wasm/[name][extname]' : 'assets/[name]-[hash][extname]';

/** Whether to build the agent's page. Must read the variable in the same way as `components/account/agent-mode.ts`. */
const isAgentModeBuilt = process.env.VITE_GLIMBRA_AGENT_MODE?.trim().toLowerCase() === 'true';

// One build has three outputs: the pages, the host, and the script that gives pages their bridge.
export default defineConfig({
  root: 'app',
  publicDir: '../public',
  envPrefix: ['VITE_', 'NEXT_PUBLIC_'],
  plugins: [
    react(),
    tailwindcss(),
    offlineIconsPlugin(),
    pageUrlsPlugin(),
    requiredPackagesPlugin(),
    webPageServicePlugin(),
    copyHostAssets,
  ],
  resolve: { tsconfigPaths: true },
  server: { host: '127.0.0.1' },
  worker: { format: 'es', rolldownOptions: { output: { assetFileNames } } },
  // Packages discovered only at their first use would make Vite reload the page.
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
      resolve: { noExternal: ['culori', 'msgpackr'] }, // bundled, they load faster
      build: {
        ssr: true,
        target: 'node20',
        outDir: '../dist/host',
        emptyOutDir: true,
        copyPublicDir: false,
        rolldownOptions: {
          input: { main: from('desktop/main/main.ts') },
          // Puts all chunks in one folder, so that each finds the files next to the main script.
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
