// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test } from 'vitest'
import { type DisplayInfo, nameDisplay } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { openProgram, output } from '../../program/samples.fixture'
import { button, closeEditor, show } from '../../ui/form.fixture'
import { useProjectorStore } from './projector-store'
import { useOutputNotices } from './use-output-notices'

/**
 * The hook runs only inside a component, so this one exists to mount it and draws nothing itself.
 */
function Notices(): null {
  useOutputNotices()
  return null
}

/**
 * The cast stands in for the fields left out. Without `isOperators` the display doesn't count as
 * the operator's, so it can be offered.
 */
const display = (id: number) =>
  ({ id, label: nameDisplay(false, id), bounds: { width: 1920, height: 1080 } }) as DisplayInfo
const { updateInstanceStatus, setAvailableDisplays } = useProjectorStore.getState()

afterEach(closeEditor)

test('a pulled cable is told of the output that was seen there, with the displays that are free', async () => {
  openProgram({ profiles: [output('Hall')] })
  await show(<Notices />)
  await act(async () => {
    setAvailableDisplays([display(1), display(2)])
    updateInstanceStatus({ profileId: 'Hall', isOpen: true, displayId: 2 })
    // The default output is marked as covered on display 2, so its loss is to go unannounced.
    updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: false, displayId: 2, displayTaken: true })
  })
  await act(async () => {
    // The list of displays changes before the statuses. With no status changed and no display new,
    // this call puts up no notice; the loop below does, for the hall alone.
    setAvailableDisplays([display(1)])
    for (const profileId of ['Hall', DEFAULT_OUTPUT])
      updateInstanceStatus({ profileId, isOpen: false, displayId: 2, displayDisconnected: true })
  })
  expect(document.body.textContent).toContain('The display of "Hall" is not connected')
  expect(document.body.textContent).not.toContain('The display of "Default"')
  // No output is open any more, so display 1 counts as free.
  expect(button('Display 1 (1920×1080)')).toBeDefined()
})
