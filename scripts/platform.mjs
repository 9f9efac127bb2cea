// npm run platform: the cloud platform alone, for an old computer in the office or a small rented server. See
// docs/platform.md.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { buildPlatform } from './build.mjs'
import { prepareBibles } from './prepare-bibles.mjs'
import {
  buildWhenChanged,
  installNpmPackages,
  projectRoot,
  requireNode,
  runBuilt,
  runScript,
} from './setup.mjs'

await runScript(async () => {
  requireNode()
  installNpmPackages()
  const settings = join(projectRoot, 'platform.env')
  if (existsSync(settings)) process.loadEnvFile(settings)
  await prepareBibles()
  // A nightly backup must not take the program away from the platform that is just starting.
  await buildWhenChanged('platform/main.js', 'platform', buildPlatform)
  runBuilt('platform/main.js')
})
