/*
 * Offers the described pictures and films of the published folder, each with its presets, as one
 * catalogue with a version. Every request reads the folder again, but presets, version and text
 * are put together anew only when the files differ or a preset route has reported a change. The
 * list and the preset routes need a sign-in, while the files themselves are served openly.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join, parse } from 'node:path'
import express, { Router } from 'express'
import { type PublishedBackground, publishedBackgrounds as rows } from '../../bridge/platform/catalogues'
import { JsonText } from '../json-text'
import { catalogueVersion, listOfferedFiles } from '../offered-files'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { listPresets, presetAuthors, presetRoutes, presetSchema, presetSums } from './presets'

/**
 * Stands in the addresses of the catalogue and in the routes that answer them, so both change
 * together.
 */
const FILES = '/published-backgrounds'

/**
 * The type is at once the folder's name, a part of the address and a part of the id. The endings
 * match small letters only: palms.jpg, not palms.JPG.
 */
const KINDS = [
  { type: 'image', endings: /\.(jpe?g|png|webp)$/ },
  { type: 'video', endings: /\.(mp4|webm)$/ },
] as const

/** What people see of a background, by file. */
type Summary = readonly (PublishedBackground['metadata'] & { readonly file: string })[]

/** All backgrounds of the folder that have been described, without their presets. */
function readBackgrounds({ publishedFolder, url }: Platform): Omit<PublishedBackground, 'stylePresets'>[] {
  return KINDS.flatMap(({ type, endings }) => {
    const folder = join(publishedFolder, type)
    const summaryPath = join(folder, 'summary.json')
    // Without a summary nothing of this kind is offered, whatever lies in the folder.
    if (!existsSync(summaryPath)) return []
    const summary: Summary = JSON.parse(readFileSync(summaryPath, 'utf8'))
    // A file without an entry in the summary is passed over. For palms.jpg the id is
    // published-image-palms, without the ending; presets are stored under this id, so renaming a
    // file parts it from them. A film waves.mp4 has its thumbnail in waves.png beside it.
    return listOfferedFiles(folder, endings).flatMap(({ name: filename, size, checksum }) => {
      const metadata = summary.find(({ file }) => file === filename)
      if (!metadata) return []
      const { name } = parse(filename)
      const addressOf = (file: string) => `${url}${FILES}/${type}/${encodeURIComponent(file)}`
      return {
        id: `published-${type}-${name}`,
        type,
        filename,
        downloadUrl: addressOf(filename),
        thumbnailUrl: addressOf(type === 'video' ? `${name}.png` : filename),
        checksum,
        size,
        metadata,
      }
    })
  })
}

/** The catalogue as it is sent. Everybody's program asks for it when it starts, and it seldom changes. */
function createCatalogue(platform: Platform) {
  // The files as they were when the text was made, and that text.
  let written: { readonly files: string; readonly text: string } | undefined
  return {
    read(): JsonText {
      const backgrounds = readBackgrounds(platform)
      const files = JSON.stringify(backgrounds)
      // The files are compared as text, including their addresses, so another port makes a new
      // catalogue too.
      if (written?.files !== files) {
        const ids = backgrounds.map(({ id }) => id)
        const presets = listPresets(platform, ids)
        const catalog = backgrounds.map((one) => ({ ...one, stylePresets: presets.get(one.id) ?? [] }))
        const version = catalogueVersion(platform.database, 'backgrounds', catalog)
        written = { files, text: JSON.stringify({ version, catalog }) }
      }
      return new JsonText(written.text)
    },
    presetsHaveChanged() {
      // The comparison in read sees files only, so a changed preset would go unnoticed without
      // this.
      written = undefined
    },
  }
}

function routes(platform: Platform): Router {
  const router = Router()
  const catalogue = createCatalogue(platform)
  // Both functions are handed over without their object. They use the variables around them and
  // never 'this', and have to stay so.
  serve(router, rows.list, catalogue.read)
  router.use(presetRoutes(platform, catalogue.presetsHaveChanged))
  return router
}

/** The addresses are in the catalogue; whoever has one needs nothing more to fetch the file. */
function openRoutes({ publishedFolder }: Platform): Router {
  const router = Router()
  for (const { type } of KINDS) {
    // A request for the folder itself gets neither an index page nor a redirect.
    router.use(
      `${FILES}/${type}`,
      express.static(join(publishedFolder, type), { index: false, redirect: false }),
    )
  }
  return router
}

export const publishedBackgrounds: Domain = {
  schema: presetSchema,
  addedColumns: [presetAuthors],
  sums: presetSums,
  routes,
  openRoutes,
}
