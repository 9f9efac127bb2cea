// node scripts/check-songs.mjs [FOLDER]: reads song files as the catalogue does and names what is wrong in them
// (see docs/songs.md). Without a folder it reads those that ship with the program.
import { join, resolve } from 'node:path'
import { runnerImport } from 'vite'
import { projectRoot } from './setup.mjs'

const [folder = join(projectRoot, 'resources/songs')] = process.argv.slice(2)
const { module } = await runnerImport(join(projectRoot, 'services/web/songs/song-folder.ts'), {
  root: projectRoot,
  logLevel: 'error',
  configFile: false,
})
const { songs, problems } = module.readSongFolder(resolve(folder))
for (const problem of problems) console.error(problem)
console.log(`${songs.size} songs can be read`)
if (problems.length > 0) process.exitCode = 1
