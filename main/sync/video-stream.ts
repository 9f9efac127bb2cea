import { existsSync } from 'node:fs'
import { extname, sep } from 'node:path'
import type { RequestHandler } from 'express'
import { getShownVideos } from './hub'

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.mkv': 'video/x-matroska',
  '.avi': 'video/x-msvideo',
  '.wmv': 'video/x-ms-wmv',
}

const withOwnSlashes = (path: string) => path.replaceAll('/', sep)

/** A content video may lie anywhere on this computer: only the ones on show are handed out. */
export const streamVideo: RequestHandler = (request, response, next) => {
  const wanted = request.query.path
  response.type('text/plain')
  if (typeof wanted !== 'string' || !wanted) {
    response.status(400).send('Missing path parameter')
    return
  }
  const path = withOwnSlashes(wanted)
  console.log('[Sync] Video stream request:', path)
  if (!getShownVideos().some((video) => withOwnSlashes(video) === path) || !existsSync(path)) {
    console.warn('[Sync] Video file not found:', path)
    response.status(404).send(`Video file not found: ${path}`)
    return
  }
  response.type(CONTENT_TYPES[extname(path).toLowerCase()] ?? 'video/mp4')
  response.sendFile(path, { dotfiles: 'allow' }, (error) => {
    // A phone that jumps to another place breaks the old answer off.
    if (error && !response.headersSent) next(error)
  })
}
