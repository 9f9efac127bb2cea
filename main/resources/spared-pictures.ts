import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { MAX_JSON_BYTES } from '../../bridge/checks/parse-json'
import { listMediaLeftBehind } from '../../bridge/program-media'
import type { ProgramDocument } from '../../bridge/records'
import { inTurn, replaceSafely } from '../files/replace-safely'
import { QZ_PACKAGE } from '../programs/package-format'
import { readPackedText } from '../programs/zip/extract-zip'
import { getRecentFiles } from '../recent-files'
import { getStartTime } from '../start-time'
import { readUnsavedProgrammes } from '../unsaved/unsaved-programmes'
import { ensureCloudResourcesTable } from './cloud-rows'
import { getCloudResourceDir, getUserResourcePath, toAbsolutePath } from './resource-paths'
import { ensureUserResourceDb, readUserDb } from './user-db'

/** Pictures of photo shows lie in a folder of their own. A saved programme carries copies of them. */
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

const keptPath = () => join(getUserResourcePath(), 'named-by-files.json')

/**
 * Saved programmes only name the backgrounds of single sections and pages. These files stay for good: nobody knows where
 * the programme is kept, and when it will be opened again.
 */
export async function keepPicturesNamedIn(programme: ProgramDocument): Promise<void> {
  const named = [...listMediaLeftBehind(programme)].filter((path) =>
    ownFolders().includes(dirname(toAbsolutePath(path))),
  )
  if (named.length === 0) return
  await inTurn(`${keptPath()}.list`, async () => {
    const kept = new Set(await readList(keptPath()))
    const added = named.filter((path) => !kept.has(path))
    if (added.length === 0) return
    await replaceSafely(keptPath(), (file) => file.writeFile(JSON.stringify([...kept, ...added])))
    // This computer's disk may be full, and the programme on its way to a stick.
  }).catch((error) => console.error('The pictures of a programme could not be noted:', error))
}

/** Whether a saved programme shows a background that it has no copy of, as far as anybody knows. */
export async function isNamedByFile(path: string): Promise<boolean> {
  if ((await readList(keptPath())).includes(path)) return true
  const recent = await readRecentProgrammes().catch(() => undefined)
  return recent?.some((text) => text.includes(JSON.stringify(path))) ?? true
}

/** Files that were saved before anybody kept a list, as far as they are known. One that can't be read may name everything. */
async function readRecentProgrammes(): Promise<string[]> {
  const texts: string[] = []
  for (const { filePath } of getRecentFiles()) {
    texts.push(await readPackedText(filePath, QZ_PACKAGE.MANIFEST_FILE, MAX_JSON_BYTES))
  }
  return texts
}

async function readList(path = listPath()): Promise<string[]> {
  try {
    const names = JSON.parse(await readFile(path, 'utf8'))
    return Array.isArray(names) ? names.filter((name) => typeof name === 'string') : []
  } catch {
    return []
  }
}

/** Takes away what programmes of earlier runs have shown, unless one that was left, opened or saved still names it. */
export async function removeSparedPictures(): Promise<void> {
  const startedAt = getStartTime()
  const kept = new Set(await readList(keptPath()))
  const shown = (await readdir(join(getUserResourcePath(), SHOW_FOLDER)).catch(() => [])).map(
    (name) => `user:${SHOW_FOLDER}/${name}`,
  )
  const deleted = await readList()
  if (shown.length + deleted.length === 0) return
  const programmes = [...(await readUnsavedProgrammes()), ...(await readRecentProgrammes())]
  const isNeeded = (path: string) => kept.has(path) || programmes.some((text) => text.includes(quoted(path)))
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
