import type { IncomingMessage } from 'node:http';
import type { Plugin, PreviewServer, ProxyOptions, ViteDevServer } from 'vite';

const WEB_PAGE = '/gallery/web.html';
/** The service's API, and the pages of its site that the editor links to, in any language. */
const SERVICE_PATHS =
  '^/(api|auth|checkout|credits|download|faq|pricing|privacy-policy|reset-password|support|terms-of-service|[a-z]{2})(?=[/?]|$)';
/** Model files for image tools that run on this device. Workers fetch them, and their requests don't name the page. */
const MODELS_PATH = '/models/';
/** The editor's URLs on the site. Here they redirect to the page of the web edition. */
const EDITOR_URL = /^\/(editor)?(\?.*)?$/;

/**
 * Proxies requests to the service, but only for the web edition. The desktop application's pages must send theirs
 * through the host: a direct request must fail in development, as it does in the product.
 *
 * The service is the one that `GLIMBRA_API_BASE_URL` names, or else a stand-in that starts with the first request.
 */
export function webPageServicePlugin(): Plugin {
  let service: Promise<string> | null = null;
  let close = async () => {};
  const startService = async () => {
    const { runService } = await import('../service/run-service.mjs');
    const standIn = await runService({});
    close = () => standIn.close();
    console.log(`The web page's service is running at ${standIn.origin}`);
    return standIn.origin;
  };
  const getOrigin = () => {
    service ??= Promise.resolve(process.env.GLIMBRA_API_BASE_URL || startService());
    return service;
  };

  const createProxy = (isAllowed: (request: IncomingMessage) => boolean): ProxyOptions => {
    // The proxy reads its target from this options object for each request, so the target can be set late.
    let proxyOptions: ProxyOptions = {};
    return {
      ws: true,
      configure(_, options) {
        proxyOptions = options;
      },
      async bypass(request, response) {
        // Refused requests fall through to the development server, but nothing else would respond to a socket.
        if (!isAllowed(request)) return response ? request.url : false;
        proxyOptions.target = await getOrigin();
      },
    };
  };

  const redirectToEditor = ({ middlewares, httpServer }: ViteDevServer | PreviewServer) => {
    httpServer?.once('close', () => void close());
    middlewares.use((request, response, next) => {
      const [matches, , query = ''] = EDITOR_URL.exec(request.url ?? '') ?? [];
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
    configureServer: redirectToEditor,
    configurePreviewServer: redirectToEditor,
  };
}

/** The site's pages can also be opened directly, for example from a link in an email. */
const isForSite = (request: IncomingMessage): boolean =>
  isFromWebPage(request) || (request.headers['sec-fetch-mode'] === 'navigate' && !request.url?.startsWith('/api/'));

/** True for requests from the web edition, or from a page of the service that it links to. */
function isFromWebPage({ headers }: IncomingMessage): boolean {
  // Sockets send no referrer. But only the web edition keeps a session cookie in the browser.
  if (headers.upgrade) return /\bglimbra_session=/.test(headers.cookie ?? '');
  const { referer = '' } = headers;
  const path = URL.canParse(referer) ? new URL(referer).pathname : '';
  return path === WEB_PAGE || new RegExp(SERVICE_PATHS).test(path);
}
