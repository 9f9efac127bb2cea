// node scripts/check-songs.mjs [FOLDER]: reads song files as the catalogue does and names what is wrong in them
// (see docs/songs.md). Without a folder it reads those that ship with the program.
import { join, resolve } from 'node:path'
import { importSource, projectRoot, runScript } from './setup.mjs'

await runScript(async () => {
  const [folder = join(projectRoot, 'resources/songs')] = process.argv.slice(2)
  const { readSongFolder } = await importSource(join(projectRoot, 'services/web/songs/song-folder.ts'))
  const { songs, problems } = readSongFolder(resolve(folder))
  for (const problem of problems) console.error(problem)
  console.log(`${songs.size} songs can be read`)
  if (problems.length > 0) process.exitCode = 1
})
