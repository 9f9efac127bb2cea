/*
 * Checks which display is taken for the hall's page. Each row gives the connected displays, the
 * homes remembered for closed windows and the display of an open one; they are built into the
 * records that findHallDisplay reads, and the id it finds is compared.
 */
import { expect, test } from 'vitest'
import type { DisplayInfo, ProjectorInstanceStatus } from '../../../bridge/records'
import { DEFAULT_OUTPUT as HALL } from '../../../bridge/records/program'
import { output } from '../../program/samples.fixture'
import { DEFAULT_TELEPROMPTER_CONFIG } from '../../program/style'
import { findHallDisplay } from './hall-size'

const [DESK, BEAMER, STAGE] = [1, 2, 3]
const singers = output('singers', { teleprompterConfig: { ...DEFAULT_TELEPROMPTER_CONFIG, enabled: true } })

test.each<
  [name: string, on: number[], homes: Record<string, number>, open: number | undefined, expected?: number]
>([
  ['on the projector', [DESK, BEAMER], {}, undefined, BEAMER],
  [
    'on its own display, whatever stands before it',
    [DESK, STAGE, BEAMER],
    { [HALL]: BEAMER },
    undefined,
    BEAMER,
  ],
  ['where no singers are', [DESK, STAGE, BEAMER], { singers: STAGE }, undefined, BEAMER],
  ['where it is already', [DESK, BEAMER, STAGE], {}, STAGE, STAGE],
  ['at home, on nothing', [DESK], {}, undefined, undefined],
])('the hall’s page is seen %s', (_name, on, homes, open, expected) => {
  // The desk is the operator's own, so a seat there comes out as undefined, as in the last row.
  const availableDisplays = on.map(
    (id) => ({ id, isOperators: id === DESK, isPrimary: id === DESK }) as DisplayInfo,
  )
  const statuses: Record<string, ProjectorInstanceStatus> = Object.fromEntries(
    Object.entries(homes).map(([profileId, displayId]) => [
      profileId,
      { profileId, isOpen: false, displayId },
    ]),
  )
  // Set after the homes, so that an open window replaces the hall's closed record.
  if (open) statuses[HALL] = { profileId: HALL, isOpen: true, displayId: open }
  expect(findHallDisplay([singers], { availableDisplays, statuses })?.id).toBe(expected)
})
