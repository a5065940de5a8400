// The host and all records know pages as `glimbra-app://renderer/…` and local files as `glimbra-local://…`. The engine
// loads both from the page server. In a development run, pages come from the development server, and the host knows
// them by that server's address.
import { toPageAddress } from '../page/local-address';
import { PAGE_ORIGIN } from '../page/protocol';

const LOCAL_FOLDER = toPageAddress('glimbra-local://');

export interface Addresses {
  /** The development server that pages come from. */
  readonly upstream: string | null;
  /** What the engine loads for an address of the host's. Names the upstream, too. */
  toEngine(url: string): string;
  /** How the host knows an address that the engine reports. Foreign ones stay as they are. */
  toHost(url: string): string;
}

export function createAddresses(): Addresses {
  let upstream: string | null = null;
  return {
    get upstream() {
      return upstream;
    },
    toEngine(url) {
      const { protocol, origin, pathname, search, hash } = new URL(url);
      if (protocol !== 'http:' && protocol !== 'https:') return new URL(toPageAddress(url), PAGE_ORIGIN).href;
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
