import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { inTurn, replaceSafely } from '../files/replace-safely'
import { readUnsavedProgrammes } from '../programs/unsaved-programmes'
import { getStartTime } from '../start-time'
import { ensureCloudResourcesTable } from './cloud-rows'
import { getCloudResourceDir, getUserResourcePath, toAbsolutePath } from './resource-paths'
import { ensureUserResourceDb, readUserDb } from './user-db'

/** Pictures of photo shows lie in a folder of their own. A saved programme carries copies. */
export const SHOW_FOLDER = 'show'

const ownFolders = () => [
  ...['image', 'video', SHOW_FOLDER].map((name) => join(getUserResourcePath(), name)),
  ...(['background-image', 'background-video', 'user-background-image'] as const).map(getCloudResourceDir),
]

const listPath = () => join(getUserResourcePath(), 'deleted-in-use.json')

/** For files of deleted backgrounds that a programme still shows: they go at the next start. */
export function deleteLater(paths: readonly string[]): Promise<void> {
  return inTurn(`${listPath()}.list`, async () => {
    const names = [...(await readList()), ...paths]
    await replaceSafely(listPath(), (file) => file.writeFile(JSON.stringify(names)))
  })
}

async function readList(): Promise<string[]> {
  try {
    const names = JSON.parse(await readFile(listPath(), 'utf8'))
    return Array.isArray(names) ? names.filter((name) => typeof name === 'string') : []
  } catch {
    return []
  }
}

/**
 * Takes away what programmes of earlier runs have shown. Saved ones have their own copies; only what comes back unsaved
 * still needs these files.
 */
export async function removeSparedPictures(): Promise<void> {
  const startedAt = getStartTime()
  const unsaved = await readUnsavedProgrammes()
  const shown = (await readdir(join(getUserResourcePath(), SHOW_FOLDER)).catch(() => [])).map(
    (name) => `user:${SHOW_FOLDER}/${name}`,
  )
  const deleted = await readList()
  const isNeeded = (path: string) => unsaved.some((text) => text.includes(quoted(path)))
  for (const path of [...shown, ...deleted]) {
    // Nothing but pictures goes, whatever the list says.
    if (!ownFolders().includes(dirname(toAbsolutePath(path))) || isInLibrary(path) || isNeeded(path)) continue
    const { mtimeMs } = await stat(toAbsolutePath(path)).catch(() => ({ mtimeMs: Infinity }))
    if (mtimeMs < startedAt) await rm(toAbsolutePath(path), { force: true })
  }
  const left = deleted.filter(isNeeded)
  if (left.length < deleted.length) {
    await replaceSafely(listPath(), (file) => file.writeFile(JSON.stringify(left)))
  }
}

/** Somebody may have imported it again. */
function isInLibrary(path: string): boolean {
  ensureUserResourceDb()
  ensureCloudResourcesTable()
  const row = readUserDb().prepare(
    `SELECT 1 FROM resources WHERE :path IN (local_path, thumbnail_path)
     UNION SELECT 1 FROM cloud_resources WHERE local_path = :path`,
  )
  return row.get({ path }) !== undefined
}

/** As it stands in a programme's text. */
const quoted = (path: string) => JSON.stringify(basename(path)).slice(1, -1)
