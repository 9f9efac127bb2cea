import { realpath } from 'node:fs/promises'
import type { RequestHandler, Response } from 'express'
import { mayTravel } from '../files/chosen-files'
import { findShownDrawing, findShownFile } from './hub'
import { forEveryPage } from './identity'
import { readMediaType } from './media-content'

/**
 * The one way by which pictures and films leave this computer. A phone asks for them by a name that came with a page,
 * and gets them as long as that page is on show. What a page names may still have been written by anybody: only what the
 * user or the program itself has brought here goes out, and only if it is a picture or a film inside.
 */
export const sendShownMedia: RequestHandler<{ secret: string }> = async (request, response, next) => {
  if (!(await sendFile(response, request.params.secret, next))) next()
}

/** A drawing that is too large to be on every page. Its name changes with it, so nobody has to ask again. */
export const sendDrawing: RequestHandler<{ secret: string }> = (request, response, next) => {
  const drawing = findShownDrawing(request.params.secret)
  if (!drawing) return next()
  response.set(forEveryPage).set('Cache-Control', 'private, max-age=86400, immutable')
  response.type('text/plain').send(drawing)
}

/** The films of video items. Their whole reference comes as a query. */
export const streamFilm: RequestHandler = async (request, response, next) => {
  const wanted = request.query.path
  if (typeof wanted !== 'string' || !wanted) {
    response.status(400).type('text/plain').send('Missing path parameter')
    return
  }
  const [, secret = ''] = /resources\/([^/]+)/.exec(wanted) ?? []
  if (await sendFile(response, secret, next)) return
  response.status(404).type('text/plain').send(`Video file not found: ${wanted}`)
}

/** Whether there is such a file on show. */
async function sendFile(
  response: Response,
  secret: string,
  onError: (error: Error) => void,
): Promise<boolean> {
  const path = findShownFile(secret)
  const file = path ? await examine(path).catch(() => undefined) : undefined
  if (!file) return false
  response.type(file.type)
  response.sendFile(file.path, { dotfiles: 'allow' }, (error) => {
    // A phone that jumps to another place of a film breaks the old answer off.
    if (error && !response.headersSent) onError(error)
  })
  return true
}

async function examine(path: string): Promise<{ path: string; type: string } | undefined> {
  const real = await realpath(path)
  if (!(await mayTravel(path, real))) return undefined
  const type = await readMediaType(real)
  return type ? { path: real, type } : undefined
}
