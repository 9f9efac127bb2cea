/*
 * Moves work between its places while `readUnsavedProgrammes` is halfway through them, and checks
 * that no text is missed.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, open, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { setDataFolders } from '../own-folders'
import { readUnsavedProgrammes } from './unsaved-programmes'

test('work that is set aside or taken back while it is looked for is found', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-programmes-'))
  const at = (...names: string[]) => join(userData, ...names)
  setDataFolders({ userData })
  await mkdir(at('set-aside'))
  // Whoever reads them waits until somebody has written.
  const [left, aside] = [at('unsaved-work.left.json'), at('set-aside', 'other.json')]
  // Opening a pipe to read blocks until a writer opens it, and reading ends when the writer
  // closes. So each pipe holds the reader at a known step.
  execFileSync('mkfifo', [left, aside])
  const reading = readUnsavedProgrammes()
  const first = await open(left, 'w')
  await writeFile(at('set-aside', 'left.json'), 'set aside')
  await first.close()
  const second = await open(aside, 'w')
  // The reader has found nothing under this name before. Only its second look, after the folder,
  // can find the text.
  await writeFile(at('unsaved-work.json'), 'taken back')
  await second.close()
  expect(await reading).toEqual(expect.arrayContaining(['set aside', 'taken back']))
  await rm(userData, { recursive: true })
})
