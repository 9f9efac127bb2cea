import { randomBytes } from 'node:crypto'
import { basename, normalize } from 'node:path'
import { DRAWINGS_ON_SCREEN } from '../../bridge/checks/limits'
import { isCloudRefPath } from '../../bridge/resource-paths'
import { getNewVersion, readFileUrl } from '../files/file-versions'
import { toAbsolutePath } from '../resources/resource-paths'

/** The secret part of each file's name. */
let secrets = new Map<string, string>()

/** From now on phones need new pages to load anything: those that they had may have been another congregation's. */
export function renameMedia(): void {
  secrets = new Map()
  paths.clear()
  drawings.clear()
}

/** Changes with every renaming. */
export const getNaming = (): object => secrets

/** A file under the name by which phones ask for it. Nobody can guess it: whoever knows it was sent a page with it. */
interface NamedFile {
  readonly secret: string
  readonly path: string
}

export function nameFile(path: string): NamedFile {
  const secret = secrets.get(path) ?? randomBytes(16).toString('hex')
  secrets.set(path, secret)
  return { secret, path }
}

/**
 * What a page says in place of the file's path. Phones keep what they have got under a name, so a replaced file has another
 * one. The plain name stands last, for people who keep a picture.
 */
export function referenceTo({ secret, path }: NamedFile): string {
  const version = getNewVersion(path)
  return `resources/${secret}/${version && `${version}/`}${basename(path)}`
}

/** By what is in them. */
const drawings = new Map<string, string>()

/** The name that phones know a drawing by, as long as it is among the latest. */
export function nameDrawing(markup: string): string {
  const secret = drawings.get(markup) ?? randomBytes(16).toString('hex')
  drawings.delete(markup)
  drawings.set(markup, secret)
  const [oldest] = drawings.keys()
  if (drawings.size > DRAWINGS_ON_SCREEN) drawings.delete(oldest)
  return secret
}

/** By reference: a long deck is looked through again with every page that is turned, and for every output. */
const paths = new Map<string, string>()

/** The file that a page names; nothing for an address, and for a file of a cloud that isn't here. */
export function findFile(reference: string): string | undefined {
  if (!reference || isCloudRefPath(reference) || /^(https?|data|blob):/i.test(reference)) return undefined
  const path = paths.get(reference) ?? readPath(reference)
  if (path) paths.set(reference, path)
  return path
}

function readPath(reference: string): string | undefined {
  return reference.startsWith('file:') ? readFileUrl(reference) : normalize(toAbsolutePath(reference))
}
