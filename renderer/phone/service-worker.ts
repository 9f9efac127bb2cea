// Runs in the phone's browser apart from the page, so that the page opens without the computer too.

/** The types of the browser's own library would clash with those of the pages. */
interface LastingEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface FetchEvent extends LastingEvent {
  readonly request: Request
  respondWith(answer: Promise<Response>): void
}
interface WorkerScope {
  readonly location: Location
  readonly clients: { claim(): Promise<void> }
  skipWaiting(): Promise<void>
  addEventListener(type: 'install' | 'activate', listener: (event: LastingEvent) => void): void
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void
}
const worker = self as unknown as WorkerScope

/** A new version of this file carries a new name: what the old one kept then goes. */
const CACHE_NAME = 'selvane-sync-v2'
const PAGE = '/sync-client.html'
const PRECACHE_URLS = [PAGE, '/icons/192x192.png', '/icons/512x512.png']

worker.addEventListener('install', (event) => event.waitUntil(install()))
worker.addEventListener('activate', (event) => event.waitUntil(activate()))
worker.addEventListener('message', ({ data }) => {
  if (data === 'skipWaiting') void worker.skipWaiting()
})
worker.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== worker.location.origin || request.method !== 'GET') return
  // Films come in parts, and the service's own answers and fonts are only right at the moment.
  if (request.headers.has('range') || pathname.startsWith('/api/') || pathname === '/fonts.css') return
  const isCode = request.destination === 'script' || request.destination === 'style'
  const isPage = request.mode === 'navigate'
  event.respondWith(isPage || isCode ? networkFirst(request, isPage) : cacheFirst(event))
})

async function install(): Promise<void> {
  console.log('[SW] Installing Service Worker...')
  try {
    const cache = await caches.open(CACHE_NAME)
    console.log('[SW] Precaching app shell')
    await cache.addAll(PRECACHE_URLS)
    console.log('[SW] Install complete, skip waiting')
    await worker.skipWaiting()
  } catch (error) {
    console.error('[SW] Precache failed:', error)
  }
}

async function activate(): Promise<void> {
  console.log('[SW] Activating Service Worker...')
  const old = (await caches.keys()).filter((name) => name !== CACHE_NAME)
  await Promise.all(
    old.map((name) => {
      console.log('[SW] Deleting old cache:', name)
      return caches.delete(name)
    }),
  )
  console.log('[SW] Claiming clients')
  await worker.clients.claim()
}

async function networkFirst(request: Request, isPage: boolean): Promise<Response> {
  try {
    return await load(request)
  } catch (error) {
    const cache = await caches.open(CACHE_NAME)
    const stored = (await cache.match(request)) ?? (isPage ? await cache.match(PAGE) : undefined)
    if (stored) return stored
    throw error
  }
}

async function cacheFirst(event: FetchEvent): Promise<Response> {
  const { request } = event
  const stored = await caches.open(CACHE_NAME).then((cache) => cache.match(request))
  if (!stored) return load(request)
  event.waitUntil(load(request).catch(() => undefined))
  return stored
}

/** Only whole answers are kept, and nobody waits for that. */
async function load(request: Request): Promise<Response> {
  const answer = await fetch(request)
  if (answer.ok && answer.status !== 206) store(request, answer.clone())
  return answer
}

function store(request: Request, answer: Response): void {
  caches
    .open(CACHE_NAME)
    .then((cache) => cache.put(request, answer))
    .catch((error) => console.warn('[SW] Not kept:', error))
}
