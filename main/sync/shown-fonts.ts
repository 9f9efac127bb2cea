import { basename, extname, join } from 'node:path'
import type { RequestHandler } from 'express'
import { customFontFaces, customFontPath } from '../fonts/custom-fonts'
import { loadCustomFontsConfig } from '../fonts/stored-lists'
import { webFontStylesheet, webFontsFolder } from '../fonts/web-fonts'
import { getShownFontFamilies, hasTrustedPhone } from './hub'
import { forEveryPage } from './identity'
import { isFont } from './media-content'
import { nameFile } from './media-names'
import { getPassword } from './password'

/** Links of downloaded stylesheets: bare paths, percent-encoded where they have to be. */
const LINK = /url\(([^)]*)\)/g

interface ShownFonts {
  /** rules for a page's stylesheet */
  readonly faces: readonly string[]
  /** the file behind the secret name in each address */
  readonly files: ReadonlyMap<string, string>
}

/** A phone has few fonts. It gets those that the operator has imported or downloaded, as long as they are shown. */
async function findShownFonts(): Promise<ShownFonts> {
  const families = getShownFontFamilies()
  const files = new Map<string, string>()
  const publish = (path: string) => {
    const { secret } = nameFile(path)
    files.set(secret, path)
    return `/fonts/${secret}`
  }
  const imported = customFontFaces(
    loadCustomFontsConfig().filter(({ family }) => families.has(family)),
    (entry) => publish(customFontPath(entry)),
  )
  const stylesheets = await Promise.all([...families].map(webFontStylesheet))
  const downloaded = stylesheets.map((sheet) =>
    sheet.replace(LINK, (_link, path: string) => {
      return `url(${publish(join(webFontsFolder(), basename(decodeURIComponent(path))))})`
    }),
  )
  return { faces: [...imported, ...downloaded], files }
}

/** With a password, only for those who have sent it. */
export const sendFontFaces: RequestHandler = async (request, response, next) => {
  if (getPassword() && !hasTrustedPhone(request.socket.remoteAddress)) return next()
  const { faces } = await findShownFonts()
  response.set(forEveryPage).set('Cache-Control', 'no-store').type('css').send(faces.join('\n'))
}

export const sendFont: RequestHandler<{ secret: string }> = async (request, response, next) => {
  const { files } = await findShownFonts()
  const path = files.get(request.params.secret)
  if (!path || !(await isFont(path).catch(() => false))) return next()
  response.set(forEveryPage).type(extname(path)).sendFile(path, { dotfiles: 'allow', maxAge: '1d' })
}
