/*
 * Sends odd programmes by each way a programme can leave the editor and return: a file, a phone,
 * the cloud and a crash. Each way writes with the program's own code, reads the result back, and
 * hands it to one shared test, which compares it with the programme that set out. Problems
 * reported on the way are gathered in the notices, which must stay empty.
 */
import { expect, test, vi } from 'vitest'
import { readProgram } from '../../bridge/checks/read-program'
import type { FileProgress, ProgramDocument } from '../../bridge/records'
import { prepareCloudProgramPayload } from '../../main/programs/cloud-payload'
import { loadPackage } from '../../main/programs/package-reader'
import { savePackage } from '../../main/programs/package-writer'
import { setUpTestFolder } from '../../main/programs/programme.fixture'
import { readDocument, readInterruptedDocument } from '../../renderer/program/load'
import { Dice } from './dice'
import { makeOddProgram } from './odd-programs'

// Vitest lifts this above the imports, so modules that ask the shell for its app while they load
// already get this one.
vi.mock('../../shell', () => ({ app: { isPackaged: true, getVersion: () => '1.2.3' } }))

const { at } = setUpTestFolder()

/**
 * Drops keys that are undefined and copies the rest, so both sides of a comparison have been
 * through JSON.
 */
const inJson = <T>(value: T): T => JSON.parse(JSON.stringify(value))
/** Screens are measured anew for the outputs that show them. */
const withoutScreens = (_key: string, value: unknown) => {
  // The check for null comes first because "in" throws on anything that isn't an object.
  if (typeof value === 'object' && value !== null && 'framesByProfile' in value) {
    const { framesByProfile: _, ...item } = value
    return item
  }
  return value
}

/** Each way out and back in, by which a programme comes to the editor again. */
const WAYS: readonly [string, (programme: ProgramDocument, notices: string[]) => Promise<unknown>][] = [
  [
    'a file',
    async (programme, notices) => {
      // Progress is reported here too, so only the error stage counts as a notice.
      const tell = ({ stage, message }: FileProgress) => stage === 'error' && notices.push(message)
      await savePackage(programme, at('odd.qz'), {}, tell)
      return readDocument(await loadPackage(at('odd.qz'), tell))
    },
  ],
  [
    'a phone',
    async (programme) => {
      await savePackage(programme, at('from-phone.qz'))
      return readDocument(await loadPackage(at('from-phone.qz'), undefined, 'brought'))
    },
  ],
  [
    'the cloud',
    async (programme, notices) => {
      const tell = ({ message }: FileProgress) => notices.push(message)
      const { content } = await prepareCloudProgramPayload(programme, {}, tell)
      const { document, warning } = readProgram(inJson(content))
      if (warning) notices.push(warning.message)
      return readDocument(document)
    },
  ],
  [
    'a crash',
    async (programme) =>
      JSON.parse(JSON.stringify(readInterruptedDocument(inJson(programme)), withoutScreens)),
  ],
]

// The seed stands in the failure message; the same number given to Dice makes that programme
// again.
test.each(WAYS)('whatever people type comes back from %s, letter by letter', async (_name, travel) => {
  for (let seed = 1; seed <= 60; seed++) {
    const programme = makeOddProgram(new Dice(seed))
    const notices: string[] = []
    expect(await travel(programme, notices), `seed ${seed}`).toEqual(inJson(programme))
    expect(notices, `seed ${seed}`).toEqual([])
  }
})
