// npm run platform: the cloud platform alone, for an old computer in the office or a small rented server. See
// docs/platform.md.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { buildPlatform } from './build.mjs'
import { prepareBibles } from './prepare-bibles.mjs'
import { installNpmPackages, projectRoot, requireNode, runBuilt, runScript } from './setup.mjs'

await runScript(async () => {
  requireNode()
  installNpmPackages()
  const settings = join(projectRoot, 'platform.env')
  if (existsSync(settings)) process.loadEnvFile(settings)
  await prepareBibles()
  await buildPlatform()
  runBuilt('platform/main.js')
})
