import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** Redirects to the first page. Replaces the agent's page in builds without it. */
const TO_FIRST_PAGE = '<!doctype html><title>Glimbra</title><meta http-equiv="refresh" content="0; url=/">\n';

/**
 * Each page has a folder in `app`, and is served under the folder's name. The editor's page is also the first page:
 * builds have it at the root, and the development server also serves the other pages below `/desktop`.
 */
export function pageUrlsPlugin(): Plugin {
  return {
    name: 'page-addresses',
    enforce: 'post', // after Vite has made the HTML files
    generateBundle(_, bundle) {
      const first = bundle['desktop/index.html'];
      if (first?.type !== 'asset') return;
      this.emitFile({ type: 'asset', fileName: 'index.html', source: first.source });
      delete bundle['desktop/index.html'];
      if (!bundle['agent/index.html']) {
        this.emitFile({ type: 'asset', fileName: 'agent/index.html', source: TO_FIRST_PAGE });
      }
    },
    configureServer({ config, middlewares }) {
      middlewares.use((request, _, next) => {
        const [, page, query = ''] = /^\/desktop\/([\w-]+)\/(\?.*)?$/.exec(request.url ?? '') ?? [];
        if (page && existsSync(join(config.root, page, 'index.html'))) request.url = `/${page}/${query}`;
        if (request.url === '/') request.url = '/desktop/';
        next();
      });
    },
  };
}
