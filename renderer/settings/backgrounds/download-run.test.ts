/*
 * Checks how countRun turns the ids that a run has asked for and the catalogue's present entries
 * into figures. Totals come from the wanted map, everything else from the entries, so the two
 * foreign ones must change nothing.
 */
import { expect, test } from 'vitest'
import type { CloudResource, CloudResourceType } from '../../../bridge/records'
import { countRun } from './download-run'

const entry = (id: string, downloadStatus: CloudResource['downloadStatus']) =>
  ({ id, downloadStatus, resourceType: typeOf(id) }) as CloudResource
/**
 * Defined after entry, which is fine because entry is first called inside the test.
 */
const typeOf = (id: string): CloudResourceType =>
  id.startsWith('i') ? 'background-image' : 'background-video'
const wanted = new Map(['i1', 'i2', 'v1', 'v2'].map((id) => [id, typeOf(id)]))

test('a run counts its own entries, and ends when none of them is on its way', () => {
  const others = [entry('i9', 'downloaded'), entry('v9', 'downloading')]
  // i2 is missing here: it still counts in the totals, 4 and 2, but in no other figure.
  const atFirst = [entry('i1', 'downloaded'), entry('v1', 'error'), entry('v2', 'downloading'), ...others]
  expect(countRun(wanted, atFirst)).toEqual({
    total: 4,
    done: 1,
    failed: 1,
    totalImage: 2,
    doneImage: 1,
    failedImage: 0,
    totalVideo: 2,
    doneVideo: 0,
    failedVideo: 1,
    isRunning: true,
  })
  // One was cancelled, the others were cleared away: nobody would ever tell of them.
  expect(countRun(wanted, [entry('v2', 'available'), ...others]).isRunning).toBe(false)
})
