// The host and all records use `glimbra-app://renderer/…` for pages and `glimbra-local://…` for local files. The engine
// loads both from the page server. In a development run, pages have the URL of the development server instead.
import { toPageUrl } from '../page/local-url';
import { PAGE_ORIGIN } from '../page/protocol';

const LOCAL_FOLDER = toPageUrl('glimbra-local://');

export interface UrlMapper {
  /** The development server that pages come from. Null in other runs. */
  readonly upstream: string | null;
  /** Converts one of the host's URLs to the engine's. In a development run, this also sets `upstream`. */
  toEngine(url: string): string;
  /** Converts a URL that the engine reports to the host's. URLs of other servers stay unchanged. */
  toHost(url: string): string;
}

export function createUrlMapper(): UrlMapper {
  let upstream: string | null = null;
  return {
    get upstream() {
      return upstream;
    },
    toEngine(url) {
      const { protocol, origin, pathname, search, hash } = new URL(url);
      if (protocol !== 'http:' && protocol !== 'https:') return new URL(toPageUrl(url), PAGE_ORIGIN).href;
      upstream = origin;
      return `${PAGE_ORIGIN}${pathname}${search}${hash}`;
    },
    toHost(url) {
      if (url !== PAGE_ORIGIN && !url.startsWith(`${PAGE_ORIGIN}/`)) return url;
      const path = url.slice(PAGE_ORIGIN.length);
      if (path.startsWith(LOCAL_FOLDER)) return `glimbra-local://${path.slice(LOCAL_FOLDER.length)}`;
      return `${upstream ?? 'glimbra-app://renderer'}${path}`;
    },
  };
}
