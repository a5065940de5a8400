/**
 * The web edition's offline cache for hashed build files and the service's images. Once cached, a file is served
 * without revalidation. A new VERSION renews the stored files.
 */
const VERSION = 'v11';
const STATIC = `glimbra-static-${VERSION}`;
const IMAGES = `glimbra-images-${VERSION}`;
const THUMBNAILS = `glimbra-thumbnails-${VERSION}`;

/** The maximum number of entries; the oldest are removed first. */
const CACHE_LIMITS = { [STATIC]: 256, [IMAGES]: 80, [THUMBNAILS]: 200 };

const STATIC_PATHS = [
  /^\/assets\//,
  /^\/favicon[^/]*\.png$/,
  /^\/favicon\.ico$/,
  /^\/fonts\/.*\.(woff2?|ttf|otf)$/,
  /^\/wasm\/.*\.wasm$/,
  /^\/manifest\.json$/,
  /^\/og-image\.png$/,
];
const IMAGE_FOLDER = '/api/static/image/';

/** The last write to each cache. Writes run one after another because parallel ones could exceed the limit. */
const pendingWrites = new Map();

self.addEventListener('install', () => {
  console.debug('[SW] Installing service worker...');
});

self.addEventListener('activate', (event) => {
  console.debug('[SW] Activating service worker...');
  event.waitUntil(Promise.all([deleteCaches(isOutdated), self.clients.claim()]));
});

self.addEventListener('fetch', (event) => {
  const { method, cache, url } = event.request;
  const cacheName = method === 'GET' && cache !== 'no-store' && chooseCache(new URL(url));
  if (!cacheName) return;
  const work = respondWithCacheFirst(event.request, cacheName);
  event.respondWith(work.then(({ response }) => response));
  event.waitUntil(work.then(({ stored }) => stored).catch(() => {}));
});

self.addEventListener('message', (event) => {
  switch (event.data?.type) {
    case 'SKIP_WAITING':
      event.waitUntil(self.skipWaiting());
      break;
    case 'CLEAR_CACHE':
      event.waitUntil(deleteCaches((name) => name.startsWith('glimbra-')));
      break;
    case 'PRELOAD_IMAGE':
      event.waitUntil(preloadImage(event.data.url));
      break;
  }
});

/** Null for requests that aren't cached. */
function chooseCache({ origin, pathname, searchParams }) {
  if (origin !== self.location.origin) return null;
  if (STATIC_PATHS.some((path) => path.test(pathname))) return STATIC;
  if (!pathname.startsWith(IMAGE_FOLDER)) return null;
  return searchParams.get('thumb') === '1' ? THUMBNAILS : IMAGES;
}

/** `stored` settles once the response has been written to the cache. */
async function respondWithCacheFirst(request, cacheName) {
  let cache = null;
  try {
    const opened = await caches.open(cacheName);
    const response = await opened.match(request);
    if (response) return { response };
    cache = opened;
  } catch (error) {
    console.warn('[SW] Cache read failed:', error);
  }
  try {
    const response = await fetch(request);
    const stored = cache && canCache(response) ? storeResponse(cache, cacheName, request, response.clone()) : null;
    return { response, stored };
  } catch (error) {
    console.error('[SW] Fetch failed:', error);
    if (request.destination !== 'image') throw error;
    return { response: new Response(null, { status: 503, statusText: 'Offline' }) };
  }
}

function canCache({ ok, status, headers }) {
  const forbidsCopies = /(^|,) *(no-store|no-cache)( |,|$)/i.test(headers.get('Cache-Control') ?? '');
  return ok && status !== 206 && !forbidsCopies && headers.get('Vary') !== '*';
}

function storeResponse(cache, cacheName, request, response) {
  const write = Promise.resolve(pendingWrites.get(cacheName))
    .then(async () => {
      await cache.put(request, response);
      const keys = await cache.keys();
      const excess = Math.max(0, keys.length - CACHE_LIMITS[cacheName]);
      await Promise.all(keys.slice(0, excess).map((key) => cache.delete(key)));
    })
    .catch((error) => console.warn('[SW] Cache write failed:', error))
    .finally(() => {
      if (pendingWrites.get(cacheName) === write) pendingWrites.delete(cacheName);
    });
  pendingWrites.set(cacheName, write);
  return write;
}

async function preloadImage(address) {
  const url = address && URL.parse(address, self.location.origin);
  const cacheName = url && chooseCache(url);
  if (cacheName !== IMAGES && cacheName !== THUMBNAILS) return;
  try {
    const cache = await caches.open(cacheName);
    if (await cache.match(url.href)) return console.debug('[SW] Image already cached:', url.href);
    const response = await fetch(url.href);
    if (!canCache(response)) return;
    await storeResponse(cache, cacheName, url.href, response);
    console.debug('[SW] Preloaded image:', url.href);
  } catch (error) {
    console.error('[SW] Failed to preload image:', error);
  }
}

async function deleteCaches(isUnwanted) {
  const names = (await caches.keys()).filter(isUnwanted);
  await Promise.all(
    names.map((name) => {
      console.debug('[SW] Deleting old cache:', name);
      return caches.delete(name);
    }),
  );
}

function isOutdated(name) {
  if (name.startsWith('glimbra-models-')) return true;
  return /^glimbra-(static|images|thumbnails)-/.test(name) && !(name in CACHE_LIMITS);
}
