import type { ServerResponse } from 'node:http'
import { hostname } from 'node:os'
import { join } from 'node:path'
import express, { type ErrorRequestHandler, type Express, type RequestHandler } from 'express'
import { phoneFolder } from '../page-locations'
import {
  getCloudCachePath,
  getResourcePath,
  getUserDataPath,
  getUserResourcePath,
} from '../resources/resource-paths'
import { getPassword } from './password'
import { receiveProgram } from './program-upload'
import { forEveryPage, sendFont, sendFontFaces } from './shown-fonts'
import { sendShownMedia } from './shown-media'
import uploadPage from './upload-page.html?raw'
import { streamVideo } from './video-stream'

/** Under this name phones find the computer again when its address has changed. */
const NAME_HEADER = 'X-Selvane-Name'

/** The name that computers call out themselves on a local network; none where it isn't a plain one. */
function getLocalName(): string | undefined {
  const [name] = hostname().split('.')
  return /^[a-z\d-]+$/i.test(name) ? `${name}.local` : undefined
}

/** Everything that can be asked for over the network. Whatever isn't listed isn't there. */
export function createRoutes(): Express {
  const routes = express()
  routes.disable('x-powered-by')
  routes.use(neverGuessTypes)
  routes.get('/api/resource-base', (request, response) => {
    response.set(forEveryPage).set('Access-Control-Expose-Headers', NAME_HEADER)
    const name = getLocalName()
    if (name) response.set(NAME_HEADER, `${name}:${request.socket.localPort}`)
    response.json({ base: '/resources' })
  })
  routes.get('/api/upload-config', (_request, response) => {
    response.set('Cache-Control', 'no-store').json({ passwordRequired: getPassword() !== '' })
  })
  routes.post('/api/upload', receiveProgram)
  routes.get('/upload', (_request, response) => void response.type('html').send(uploadPage))
  routes.get('/video-stream', streamVideo)

  routes.get('/fonts.css', sendFontFaces)
  routes.get('/fonts/:origin/:name', sendFont)

  for (const kind of ['image', 'video']) {
    routes.use(`/resources/${kind}`, media(join(getResourcePath(), kind)))
  }
  for (const cache of ['ppt-cache', 'pdf-cache', 'qz-packages']) {
    routes.use(`/resources/${cache}`, media(join(getUserDataPath(), cache)))
  }
  routes.use('/resources/cloud-cache', media(getCloudCachePath()))
  routes.use('/user-resources', media(getUserResourcePath()))
  routes.get('/resources/*path', withoutScripts, sendShownMedia)

  routes.use(phonePage())
  routes.use((_request, response) => void response.sendStatus(404))
  routes.use(withoutDetails)
  return routes
}

const neverGuessTypes: RequestHandler = (_request, response, next) => {
  response.set('X-Content-Type-Options', 'nosniff')
  next()
}

/** Files only: no listings, no way out of the folder. */
function media(folder: string): RequestHandler {
  return express.static(folder, {
    index: false,
    redirect: false,
    setHeaders: forbidScripts,
  })
}

/** Programmes come from many hands: what one brings along must never run as a page of ours. */
function forbidScripts(response: ServerResponse): void {
  response.setHeader('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox")
}

const withoutScripts = (_request: unknown, response: ServerResponse, next: () => void) => {
  forbidScripts(response)
  next()
}

const COMPRESSED: Readonly<Record<string, string>> = {
  html: 'text/html',
  js: 'text/javascript',
  css: 'text/css',
}

/** The page for phones with all it needs. Its build has a compressed copy beside each text. */
function phonePage(): RequestHandler {
  const files = express.static(phoneFolder, {
    index: false,
    redirect: false,
    setHeaders: (response, path) => {
      const extension = /\.(\w+)\.gz$/.exec(path)?.[1]
      if (extension) {
        response.set('Content-Encoding', 'gzip')
        response.type(COMPRESSED[extension])
      }
      // Scripts and styles carry their content in their names.
      const isLasting = /[\\/]assets[\\/]/.test(path)
      response.set('Cache-Control', isLasting ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
  return (request, response, next) => {
    if (request.path === '/') request.url = '/sync-client.html'
    const extension = /\.(\w+)$/.exec(request.path)?.[1] ?? ''
    if (Object.hasOwn(COMPRESSED, extension)) {
      response.vary('Accept-Encoding')
      if (request.acceptsEncodings('gzip')) request.url = `${request.path}.gz`
    }
    files(request, response, next)
  }
}

/** A failure tells strangers nothing about this computer. */
const withoutDetails: ErrorRequestHandler = (error, _request, response, next) => {
  if (response.headersSent) return next(error)
  const status = Number(error.status)
  if (!(status >= 400 && status < 500)) console.error('[Sync] 请求失败:', error)
  response.sendStatus(status >= 400 && status < 500 ? status : 500)
}
