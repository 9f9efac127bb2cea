import { basename, join } from 'node:path'
import type { RequestHandler } from 'express'
import { customFontFaces, customFontPath } from '../fonts/custom-fonts'
import { loadCustomFontsConfig } from '../fonts/stored-lists'
import { webFontStylesheet, webFontsFolder } from '../fonts/web-fonts'
import { getShownFontFamilies } from './hub'

/** Links of downloaded stylesheets: bare paths, percent-encoded where they have to be. */
const LINK = /url\(([^)]*)\)/g

interface ShownFonts {
  /** rules for a page's stylesheet */
  readonly faces: readonly string[]
  /** the file of each address in the rules */
  readonly files: ReadonlyMap<string, string>
}

/** A phone has few fonts. It gets those that the operator has imported or downloaded, as long as they are shown. */
async function findShownFonts(): Promise<ShownFonts> {
  const families = getShownFontFamilies()
  const files = new Map<string, string>()
  const publish = (origin: 'own' | 'web', name: string, path: string) => {
    files.set(`${origin}/${name}`, path)
    return `/fonts/${origin}/${encodeURIComponent(name)}`
  }
  const imported = customFontFaces(
    loadCustomFontsConfig().filter(({ family }) => families.has(family)),
    (entry) => publish('own', entry.fileName, customFontPath(entry)),
  )
  const stylesheets = await Promise.all([...families].map(webFontStylesheet))
  const downloaded = stylesheets.map((sheet) =>
    sheet.replace(LINK, (_link, path: string) => {
      const name = basename(decodeURIComponent(path))
      return `url(${publish('web', name, join(webFontsFolder(), name))})`
    }),
  )
  return { faces: [...imported, ...downloaded], files }
}

/** The phone's page may come from another address than the service it follows. */
export const forEveryPage = { 'Access-Control-Allow-Origin': '*' }

export const sendFontFaces: RequestHandler = async (_request, response) => {
  const { faces } = await findShownFonts()
  response.set(forEveryPage).set('Cache-Control', 'no-store').type('css').send(faces.join('\n'))
}

export const sendFont: RequestHandler<{ origin: string; name: string }> = async (request, response, next) => {
  const { origin, name } = request.params
  const { files } = await findShownFonts()
  const path = files.get(`${origin}/${name}`)
  if (path) response.set(forEveryPage).sendFile(path, { dotfiles: 'allow', maxAge: '1d' })
  else next()
}
