// Programmes and media for tests, in a folder that goes away afterwards.
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, vi } from 'vitest'
import type { ProgramDocument, Slide } from '../../bridge/records'
import { DEFAULT_STYLE } from '../../bridge/records/defaults'
import { noteChosenFiles } from '../files/chosen-files'
import { setDataFolders } from '../own-folders'

export const plainStyle = DEFAULT_STYLE

export const programmeOf = (
  program: readonly Slide[] = [],
  more: Partial<ProgramDocument> = {},
): ProgramDocument => ({ program, defaultStyle: plainStyle, profiles: [], displayAssignments: {}, ...more })

export const pictureStyle = (path: string) => ({ background: { type: 'image', path } as const })

export const announcement = (id: string, backgroundPath?: string): Slide => ({
  type: 'announcement',
  id,
  title: id,
  content: '',
  ...(backgroundPath && { style: pictureStyle(backgroundPath) }),
})

/** Calls the hooks of the test file. The program's own data folders lie in the test's folder meanwhile. */
export function setUpTestFolder() {
  let folder = ''
  const at = (...names: string[]) => join(folder, ...names)
  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), 'selvane-test-'))
    setDataFolders({ userData: at('user-data'), resources: at('resources') })
  })
  beforeEach(() => {
    for (const level of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, level).mockImplementation(() => {})
  })
  afterAll(async () => {
    setDataFolders({})
    await rm(folder, { recursive: true, force: true })
  })

  /** A file that the user has chosen. Its content tells which one it is. */
  const media = async (name: string): Promise<string> => {
    await mkdir(dirname(at(name)), { recursive: true })
    await writeFile(at(name), `content of ${name}`)
    return noteChosenFiles([at(name)])[0]
  }
  return { at, media }
}
