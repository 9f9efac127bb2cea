import { isBuiltinBackgroundPath, isPackagePath, isUserResourcePath } from '../resource-paths'

/** Whether a programme may name this file. Where the programme comes from decides. */
export type MayName = (path: string) => boolean

/** Manuscripts of other programs often have their pictures inside. Nobody is asked for those. */
export const isPictureItself: MayName = (path) => /^data:image\/(?!svg)[\w.+-]+[;,]/i.test(path)

/**
 * A drawing can repeat its own parts without end: a few lines of it take the browser all memory, and every screen stands
 * still. Nobody can choose one here, so no honest programme brings one along.
 */
const isBroughtDrawing = (path: string) => isPackagePath(path) && /\.svgz?(?:[\\/]|$)/i.test(path)

/** For a programme that a phone has sent: what it has brought itself, and the backgrounds that lie here anyway. */
export const onlyBrought: MayName = (path) =>
  isPictureItself(path) ||
  (isPlainWay(path) &&
    !isBroughtDrawing(path) &&
    (isPackagePath(path) || isBuiltinBackgroundPath(path) || isUserResourcePath(path)))

/**
 * For a programme that may be anybody's: files of this computer, and of others in the network only from `hosts`. Asking
 * a stranger's computer for a picture tells its owner who shows it, and when; Windows hands over the user's login, too.
 */
export const fromHosts =
  (hosts: ReadonlySet<string>): MayName =>
  (path) => {
    if (isPictureItself(path)) return true
    if (isBroughtDrawing(path)) return false
    if (isUserResourcePath(path)) return isPlainWay(path)
    const host = hostOf(path)
    return host === undefined ? !isForeignAddress(path) && !isDevice(path) : hosts.has(host)
  }

/** The computer of the network that a path or a file's address leads to; undefined for this one. */
export function hostOf(path: string): string | undefined {
  const place = asBrowsersRead(withThreeSlashes(path))
    .replace(/^file:(\/\/(?=\/[^/]))?/i, '')
    // Long paths on a drive of this computer.
    .replace(/^\/\/\?\/(?=[a-z]:)/i, '')
  const [, host] = NETWORK.exec(place) ?? NETWORK.exec(whereItLeads(place)) ?? []
  return host?.toLowerCase()
}

/** With four, as sermons name their pictures on some systems, Windows would look for another computer. */
export const withThreeSlashes = (address: string) => address.replace(/^file:\/{4,}/i, 'file:///')

/** In some folders the system connects to whatever computer is named there. */
const NETWORK = /^\/(?:\/+|(?=\?\?\/)|net\/|network\/servers\/)([^/]*)/i

/** One letter before a colon is a drive. */
const isForeignAddress = (path: string) =>
  /^(?!(?:file|cloud|user):)[a-z][a-z\d+.-]+:/i.test(asBrowsersRead(path))

/** Reading from one may never end, and meanwhile the browser reads no other file either: the hall would stay dark. */
function isDevice(path: string): boolean {
  const place = asBrowsersRead(withThreeSlashes(path)).replace(/^file:\/\//i, '')
  return /^\/(dev|proc|sys)\//.test(whereItLeads(place))
}

/**
 * A path without its detours ("/a/../b") and with its codes read ("%64"). One that only leads out of a folder may end
 * anywhere; any other stays as it is.
 */
function whereItLeads(place: string): string {
  if (!/^(?:\.\.)?\//.test(place)) return place
  const { pathname } = new URL(`file://${place.replace(/^\./, '/.').replace(/[?#]/g, '_')}`)
  return pathname.replace(/%([2-7][\da-f])/gi, readSign)
}

const readSign = (_code: string, digits: string) => String.fromCharCode(Number.parseInt(digits, 16))

/** They leave out tabs and line breaks, pass over other unseen signs in front, and take backslashes for slashes. */
const asBrowsersRead = (path: string) =>
  path
    .replace(/[\t\n\r]/g, '')
    .replace(/^[\p{Cc} ]+/u, '')
    .replaceAll('\\', '/')

/** Whether a path within a folder stays in it. */
const isPlainWay = (path: string) =>
  path
    .replace(/^user:/, '')
    .split(/[\\/]/)
    .every((piece) => /[^. ]/.test(piece))
