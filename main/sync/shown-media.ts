import { realpath } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { RequestHandler } from 'express'
import { isAbsoluteFilePath } from '../../bridge/resource-paths'
import { mayTravel } from '../files/chosen-files'
import { getShownMedia } from './hub'

/**
 * Pictures from the cloud's catalogue, from a team's space or from the operator's own folders lie in no shared folder.
 * Phones ask for them by the end of their path, and get them as long as they are on show.
 */
export const sendShownMedia: RequestHandler<{ path: string[] }> = async (request, response, next) => {
  const end = `/${request.params.path.join('/')}`
  const path = getShownMedia()
    .map(toPath)
    .find((shown) => isAbsoluteFilePath(shown) && shown.replaceAll('\\', '/').endsWith(end))
  const real = path && (await realpath(path).catch(() => undefined))
  if (real && (await mayTravel(path, real))) response.sendFile(real, { dotfiles: 'allow' })
  else next()
}

/** Sermons name their pictures by address. */
function toPath(shown: string): string {
  try {
    return shown.startsWith('file:') ? fileURLToPath(shown) : shown
  } catch {
    // An address of another system.
    return ''
  }
}
