/*
 * Lists the .db files in the published folder's bible directory, serves that list with a version,
 * and hands out the files themselves below one address. List and manifest go through the same
 * read, so both compute the version from the catalogue in the same way.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import express, { Router } from 'express'
import { bibles as rows } from '../../bridge/platform/catalogues'
import { catalogueVersion, listOfferedFiles } from '../offered-files'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'

const FILES = '/api/bible/files'

function readCatalogue(folder: string) {
  return listOfferedFiles(folder, /\.db$/).map(({ name, size, checksum }) => {
    const code = name.slice(0, -'.db'.length)
    const infoPath = join(folder, `${code}.json`)
    // The JSON beside a database is optional, so a Bible without one is still listed. It is spread
    // first, so code, filename, address, checksum and size win over equal keys in it.
    const info = existsSync(infoPath) ? JSON.parse(readFileSync(infoPath, 'utf8')) : {}
    return {
      ...info,
      code,
      filename: name,
      downloadUrl: `${FILES}/${encodeURIComponent(name)}`,
      checksum,
      size,
    }
  })
}

/** Bible versions that a program can fetch, whoever uses it. */
function openRoutes({ database, url, publishedFolder }: Platform): Router {
  const folder = join(publishedFolder, 'bible')
  const read = () => {
    const catalog = readCatalogue(folder)
    // Programs keep whole addresses, so a new one makes a new catalogue.
    return { version: catalogueVersion(database, 'bible', { url, catalog }), catalog }
  }
  const router = Router()
  serve(router, rows.manifest, () => ({ bible: { catalogVersion: read().version } }))
  serve(router, rows.list, read)
  router.use(FILES, express.static(folder, { index: false, redirect: false }))
  return router
}

export const bibles: Domain = { openRoutes }
