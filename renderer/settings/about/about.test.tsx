// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { UpdaterAPI } from '../../../bridge/page-bridge'
import { say } from '../../../bridge/say'
import i18n from '../../texts'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { AboutSection } from './AboutSection'

// Answers no to each media query, and has the listener methods for callers that subscribe.
vi.stubGlobal('matchMedia', () => ({ matches: false, addListener() {}, removeListener() {} }))

/**
 * Not reset in afterEach, so a test that depends on a certain answer sets it itself.
 */
const association = vi.fn()
const fix = vi.fn()
// The platform has to be 'win32', since FileAssociation disables the repair button elsewhere and a
// test below presses it.
vi.stubGlobal('church', {
  platform: 'win32',
  checkQzFileAssociation: association,
  fixQzFileAssociation: fix,
})

// Closes what was shown first and then takes the updater away, so that one test's fake doesn't
// reach the next.
afterEach(async () => {
  await closeEditor()
  vi.stubGlobal('updater', undefined)
})

/**
 * A function, because the page's text has to be read anew after each step.
 */
const text = () => document.body.textContent

/** An updater whose events the test sends. */
function offerUpdates(changes: Partial<UpdaterAPI> = {}) {
  // Filled when the page subscribes, under the method's name, such as 'onUpdateError'.
  const listeners: Record<string, (payload?: unknown) => void> = {}
  const requests: string[] = []
  // Makes up methods as they are asked for: one given in changes is used as it is, a name with
  // 'on' in front subscribes a listener, and any other name records a request.
  const updater = new Proxy(changes, {
    get: (given, name: string) => {
      if (name in given) return given[name as keyof UpdaterAPI]
      // Resolves to the new length of requests, 1 for the first. That isn't null, so check doesn't
      // take it for a build without updates.
      if (!name.startsWith('on')) return async () => requests.push(name)
      return (listener: () => void) => {
        listeners[name] = listener
        // Unsubscribing removes the entry, which lets a test see whether listeners were left
        // behind.
        return () => delete listeners[name]
      }
    },
  })
  vi.stubGlobal('updater', updater)
  return {
    requests,
    listeners,
    // Runs inside act so that React has drawn the result before the test reads it. Sending an
    // event nobody listens to throws and fails the test.
    send: (name: string, payload?: unknown) => act(async () => listeners[name](payload)),
  }
}

test('an update is found, fails on its way, and is installed at the second try', async () => {
  association.mockResolvedValue({ supported: true, associated: true, source: 'classRoot', message: '' })
  const { requests, listeners, send } = offerUpdates({ getAppVersion: async () => '1.2.3' })
  await show(<AboutSection />)
  expect(text()).toContain('Version 1.2.3')

  await press('Check for Updates')
  await send('onCheckingForUpdate')
  expect(button('Check for Updates')?.className).toContain('loading')
  await send('onUpdateAvailable', { version: '1.3.0' })
  await press('Download 1.3.0')
  // A fraction, to show that the page rounds: 40.4 reads as 40%.
  await send('onDownloadProgress', { percent: 40.4 })
  expect(text()).toContain('40%')
  expect(button('Download 1.3.0')).toBeUndefined()

  // The error ends the download but not the offer, so the same button can be pressed again.
  await send('onUpdateError', 'offline')
  expect(text()).toContain('Update failed: offline')
  await press('Download 1.3.0')
  await send('onDownloadProgress', { percent: 100 })
  await send('onUpdateDownloaded', { version: '1.3.0' })
  await press('Install & Restart')
  expect(requests).toEqual(['checkForUpdates', 'downloadUpdate', 'downloadUpdate', 'installUpdate'])

  // Closing the page must take back each subscription.
  await closeEditor()
  expect(listeners).toEqual({})
})

// The two builds reach the same warning by different ways: without an updater the optional call
// gives undefined, and in the second the updater itself answers null.
test.each([
  ['has no updater', () => vi.stubGlobal('updater', undefined), '未知版本'],
  [
    'has nowhere to look',
    () => offerUpdates({ checkForUpdates: async () => null, getAppVersion: async () => '1.2.3' }),
    '1.2.3',
  ],
])('a build that %s says so', async (_name, prepare, version) => {
  prepare()
  await show(<AboutSection />)
  expect(text()).toContain(`Version ${version}`)
  await press('Check for Updates')
  expect(text()).toContain('更新功能仅在打包版本中可用')
})

// The first answer is used up by the check on mounting, the second by the check that follows the
// repair.
test('programme files are taken over, and the system is asked again whether that worked', async () => {
  association.mockResolvedValueOnce({ supported: true, associated: false, source: 'not-found', message: '' })
  association.mockResolvedValueOnce({ supported: true, associated: true, source: 'userChoice', message: '' })
  fix.mockResolvedValue({ success: true, message: '已完成 .qz 文件关联' })
  await show(<AboutSection />)
  expect(text()).toContain('Not associated')
  await press('Associate Now')
  expect(text()).toContain('已完成 .qz 文件关联')
  expect(text()).not.toContain('Not associated')
})

test('what the system says about programme files is said again in another language', async () => {
  const unknown = { supported: false, associated: false, source: 'unsupported' }
  association.mockResolvedValue({ ...unknown, ...say('association-unknown-here') })
  await show(<AboutSection />)
  expect(text()).toContain('can’t tell which program opens .qz files')
  // The mock gives the same answer again, so the new words come from the change of language alone.
  await act(async () => i18n.changeLanguage('zh-CN'))
  expect(text()).toContain('当前平台不支持自动检测 .qz 文件关联')
})
