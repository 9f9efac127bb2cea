import { join } from 'node:path'
import express, { Router } from 'express'
import type { Domain, Platform } from '../platform'

/** Announces and hands out newer versions: whatever `npm run release` has made and somebody has put into the folder. */
function openRoutes({ folder }: Platform): Router {
  const router = Router()
  router.use('/updates', express.static(join(folder, 'updates'), { index: false, dotfiles: 'ignore' }))
  return router
}

export const updates: Domain = { openRoutes }
