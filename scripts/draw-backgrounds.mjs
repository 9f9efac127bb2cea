// node scripts/draw-backgrounds.mjs [dawn-ridges still-water …]: draws the backgrounds that come with the program, or
// only those named. Videos need ffmpeg.
import { join } from 'node:path'
import { importSource, projectRoot, runScript } from './setup.mjs'

await runScript(async () => {
  const { drawBackgrounds } = await importSource(join(projectRoot, 'scripts/backgrounds/draw.ts'))
  await drawBackgrounds(projectRoot, process.argv.slice(2))
})
