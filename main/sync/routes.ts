import express, { type ErrorRequestHandler, type Express, type RequestHandler } from 'express'
import { PHONE_PATHS, type ResourceBase, type UploadConfig } from '../../bridge/phones/requests'
import { phoneFolder } from '../page-locations'
import { introduce, prove } from './identity'
import { getPassword } from './password'
import { receiveProgram } from './program-upload'
import { sendFont, sendFontFaces } from './shown-fonts'
import { sendDrawing, sendShownMedia, streamFilm } from './shown-media'
import { sendUploadPage } from './upload-page'
import { isFromThisNetwork } from './visitors'

const RESOURCE_BASE = '/resources'

/** Everything that can be asked for over the network. Whatever isn't listed isn't there. */
export function createRoutes(): Express {
  const routes = express()
  routes.disable('x-powered-by')
  routes.use(onlyFromThisNetwork)
  routes.use(standAlone)
  routes.get(PHONE_PATHS.resourceBase, introduce, (_request, response) => {
    response.set('Cache-Control', 'no-store').json({ base: RESOURCE_BASE } satisfies ResourceBase)
  })
  routes.get(PHONE_PATHS.proof, prove)
  routes.get(PHONE_PATHS.uploadConfig, (_request, response) => {
    const config: UploadConfig = { passwordRequired: getPassword() !== '' }
    response.set('Cache-Control', 'no-store').json(config)
  })
  routes.post(PHONE_PATHS.upload, receiveProgram)
  routes.get('/upload', sendUploadPage)

  routes.get(PHONE_PATHS.film, streamFilm)
  routes.get(`${RESOURCE_BASE}/:secret/*name`, withoutScripts, sendShownMedia)
  routes.get(`${PHONE_PATHS.drawings}:secret`, sendDrawing)
  routes.get(PHONE_PATHS.fonts, sendFontFaces)
  routes.get('/fonts/:secret', sendFont)

  routes.use(phonePage())
  routes.use((_request, response) => void response.sendStatus(404))
  routes.use(withoutDetails)
  return routes
}

/** People who type a name that only the wide world knows are told what to do instead. */
const onlyFromThisNetwork: RequestHandler = (request, response, next) => {
  if (isFromThisNetwork(request)) next()
  else response.status(403).type('text/plain').send(WRONG_ADDRESS)
}

const WRONG_ADDRESS = `请使用电脑上"网页同步"显示的地址打开此页面。
Please open this page at the address that "Web Sync" shows on the computer.
`

/** A page of another place could lay itself over ours, and have people tap on what they don't see. */
const standAlone: RequestHandler = (_request, response, next) => {
  response.set({ 'X-Content-Type-Options': 'nosniff', 'X-Frame-Options': 'SAMEORIGIN' })
  next()
}

/** Programmes come from many hands: a drawing that one brings along must never run as a page of ours. */
const withoutScripts: RequestHandler<{ secret: string }> = (_request, response, next) => {
  response.set('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox")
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
