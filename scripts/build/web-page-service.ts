import type { IncomingMessage } from 'node:http';
import type { Plugin, PreviewServer, ProxyOptions, ViteDevServer } from 'vite';

/** The editor as an ordinary browser shows it. */
const WEB_PAGE = '/gallery/web.html';
/** The service's calls, and the pages of its site to which the editor leads, in any language. */
const SERVICE_PATHS =
  '^/(api|auth|checkout|credits|download|faq|pricing|privacy-policy|reset-password|support|terms-of-service|[a-z]{2})(?=[/?]|$)';
/** Networks for work on this device. Workers fetch them, and don't say for which page. */
const MODELS_PATH = '/models/';
/** Where the site has its editor: here, that is the web page. */
const EDITOR_ADDRESS = /^\/(editor)?(\?.*)?$/;

/**
 * Passes the service's addresses on to it, but only for the editor in an ordinary browser. The desktop's pages ask
 * through their host: what they would ask by themselves must fail in development, as it does in the product.
 *
 * The service is the one that `GLIMBRA_API_BASE_URL` names, else a stand-in that starts with the first request.
 */
export function webPageServicePlugin(): Plugin {
  let service: Promise<string> | null = null;
  let close = async () => {};
  const startService = async () => {
    const { runService } = await import('../service/run-service.mjs');
    const stand = await runService({});
    close = () => stand.close();
    console.log(`The web page's service answers at ${stand.origin}`);
    return stand.origin;
  };
  const getOrigin = () => {
    service ??= Promise.resolve(process.env.GLIMBRA_API_BASE_URL || startService());
    return service;
  };

  const createProxy = (isAllowed: (request: IncomingMessage) => boolean): ProxyOptions => {
    // The proxy reads the target from the object that it was made with, and only as it passes on a request.
    let live: ProxyOptions = {};
    return {
      ws: true,
      configure(_, options) {
        live = options;
      },
      async bypass(request, response) {
        // Nobody else would answer a socket.
        if (!isAllowed(request)) return response ? request.url : false;
        live.target = await getOrigin();
      },
    };
  };

  const leadToEditor = ({ middlewares, httpServer }: ViteDevServer | PreviewServer) => {
    httpServer?.once('close', () => void close());
    middlewares.use((request, response, next) => {
      const [matches, , query = ''] = EDITOR_ADDRESS.exec(request.url ?? '') ?? [];
      if (!matches || !isFromWebPage(request)) return next();
      response.writeHead(302, { Location: WEB_PAGE + query }).end();
    });
  };

  return {
    name: 'web-page-service',
    apply: 'serve',
    config: (_, { mode }) => ({
      server: { proxy: { [SERVICE_PATHS]: createProxy(isForSite), [MODELS_PATH]: createProxy(() => true) } },
      define: mode === 'test' ? {} : { 'import.meta.env.VITE_GLIMBRA_MODEL_BASE_URL': JSON.stringify(MODELS_PATH) },
    }),
    configureServer: leadToEditor,
    configurePreviewServer: leadToEditor,
  };
}

/** The site's own pages can be opened from anywhere, as from a mail. */
const isForSite = (request: IncomingMessage): boolean =>
  isFromWebPage(request) || (request.headers['sec-fetch-mode'] === 'navigate' && !request.url?.startsWith('/api/'));

/** The page itself, or a page of the service to which it has led. */
function isFromWebPage({ headers }: IncomingMessage): boolean {
  // Sockets don't tell who opens them. But only this page keeps a session in the browser.
  if (headers.upgrade) return /\bglimbra_session=/.test(headers.cookie ?? '');
  const { referer = '' } = headers;
  const path = URL.canParse(referer) ? new URL(referer).pathname : '';
  return path === WEB_PAGE || new RegExp(SERVICE_PATHS).test(path);
}
