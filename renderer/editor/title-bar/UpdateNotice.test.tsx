// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { UpdateNotice } from './UpdateNotice'

/**
 * The listener last registered under each subscribing method's name, so that a test can play the
 * updater's events itself.
 */
const listeners: Record<string, (payload?: unknown) => void> = {}
const installUpdate = vi.fn(async () => {})
vi.stubGlobal(
  'updater',
  new Proxy({ installUpdate } as object, {
    // A property that the target has, such as installUpdate, is returned as it is. Any other name
    // becomes a subscribing function, which records its listener and returns the function that
    // removes it.
    get: (given, name: string) =>
      Reflect.get(given, name) ??
      ((listener: () => void) => {
        listeners[name] = listener
        return () => delete listeners[name]
      }),
  }),
)
afterEach(closeEditor)

/**
 * Wrapped in act, so that React has rendered the outcome before the next expectation reads the
 * page.
 */
const send = (name: string, payload?: unknown) => act(async () => listeners[name](payload))
const text = () => document.body.textContent

test('an update is followed from its discovery to its installation', async () => {
  await show(<UpdateNotice />)
  expect(document.querySelector('button')).toBeNull()
  await send('onCheckingForUpdate')
  expect(text()).toContain('Checking for updates')
  await send('onUpdateAvailable', { version: '1.3.0' })
  expect(text()).toContain('Update available 1.3.0')

  const told: string[] = []
  for (const percent of [0, 2, 3.6, 7, 9, 50, 99.7]) {
    await send('onDownloadProgress', { percent })
    expect(text()).toContain(`Download ${Math.round(percent)}%`)
    told.push(text()?.match(/Downloading update (\d+)%/)?.[1] ?? '')
  }
  // No notice for 0 and 2, since the first one needs 4. 3.6 is rounded to 4 and told, 7 is short
  // of 9 and leaves the 4 standing, then 9, 50 and 100 each replace it.
  expect(told).toEqual(['', '', '4', '4', '9', '50', '100'])

  await send('onUpdateDownloaded', { version: '1.3.0' })
  await send('onUpdateError', 'disk full')
  expect(text()).toContain('Update failed: disk full')
  // After the error the button still offers the installation. This press only opens the question;
  // the next one, on the dialog's own button, installs.
  await press('Install Now 1.3.0')
  expect(text()).toContain('Version 1.3.0 has been downloaded.')
  expect(installUpdate).not.toHaveBeenCalled()
  await press('Install Now')
  expect(installUpdate).toHaveBeenCalledOnce()
})
