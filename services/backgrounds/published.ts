import { existsSync, readFileSync } from 'node:fs'
import { join, parse } from 'node:path'
import express, { Router } from 'express'
import { type PublishedBackground, publishedBackgrounds as rows } from '../../bridge/platform/catalogues'
import { catalogueVersion, listOfferedFiles } from '../offered-files'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { listPresets, presetRoutes, presetSchema } from './presets'

const FILES = '/published-backgrounds'

const KINDS = [
  { type: 'image', endings: /\.(jpe?g|png|webp)$/ },
  { type: 'video', endings: /\.(mp4|webm)$/ },
] as const

/** What people see of a background, by file. */
type Summary = readonly (PublishedBackground['metadata'] & { readonly file: string })[]

/** All backgrounds of the folder that have been described. */
function readCatalogue(platform: Platform): PublishedBackground[] {
  const presets = listPresets(platform)
  return KINDS.flatMap(({ type, endings }) => {
    const folder = join(platform.publishedFolder, type)
    const summaryPath = join(folder, 'summary.json')
    if (!existsSync(summaryPath)) return []
    const summary: Summary = JSON.parse(readFileSync(summaryPath, 'utf8'))
    return listOfferedFiles(folder, endings).flatMap(({ name: filename, size, checksum }) => {
      const metadata = summary.find(({ file }) => file === filename)
      if (!metadata) return []
      const { name } = parse(filename)
      const addressOf = (file: string) => `${platform.url}${FILES}/${type}/${encodeURIComponent(file)}`
      const id = `published-${type}-${name}`
      return {
        id,
        type,
        filename,
        downloadUrl: addressOf(filename),
        thumbnailUrl: addressOf(type === 'video' ? `${name}.png` : filename),
        checksum,
        size,
        metadata,
        stylePresets: presets.get(id) ?? [],
      }
    })
  })
}

function routes(platform: Platform): Router {
  const router = Router()
  serve(router, rows.list, () => {
    const catalog = readCatalogue(platform)
    return { version: catalogueVersion(platform.database, 'backgrounds', catalog), catalog }
  })
  router.use(presetRoutes(platform))
  return router
}

/** The addresses are in the catalogue; whoever has one needs nothing more to fetch the file. */
function openRoutes({ publishedFolder }: Platform): Router {
  const router = Router()
  for (const { type } of KINDS) {
    router.use(
      `${FILES}/${type}`,
      express.static(join(publishedFolder, type), { index: false, redirect: false }),
    )
  }
  return router
}

export const publishedBackgrounds: Domain = { schema: presetSchema, routes, openRoutes }
