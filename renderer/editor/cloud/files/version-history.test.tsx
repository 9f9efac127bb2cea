// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { closeEditor, show } from '../../../ui/form.fixture'
import { VersionHistory } from './VersionHistory'

vi.stubGlobal('church', { onEscape: () => {} })
vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
vi.stubGlobal('authAPI', { getToken: async () => 'fresh' })
afterEach(closeEditor)

test('the history of a file that was saved for years is drawn step by step', async () => {
  // The list runs from version 150 at index 0 down to version 1 at index 149, so it is 50 entries
  // longer than what is drawn at first.
  const versions = Array.from({ length: 150 }, (_, index) => ({
    id: String(index),
    version: 150 - index,
    created_at: '2027-01-03T09:00:00Z',
    profiles: {},
    size_bytes: 1,
  }))
  vi.stubGlobal('fetch', async () => Response.json({ versions }))
  const file = { id: 'f', name: 'Sunday.qz', type: 'qz' } as const
  await show(
    <VersionHistory
      spaceId="s"
      file={file}
      onOpenInEditor={() => true}
      onClose={() => {}}
      onRefresh={() => {}}
    />,
  )
  const count = () => document.querySelectorAll('li').length
  // The answer of the stubbed fetch may arrive after show has returned, so the first hundred are
  // waited for.
  await vi.waitFor(() => expect(count()).toBe(100))
  const earlier = [...document.querySelectorAll('button')].find((one) => one.textContent?.includes('earlier'))
  await act(async () => earlier!.click())
  expect(count()).toBe(150)
  // The button was looked up before the click; since 100 and 50 make up the whole history, it must
  // have left the page.
  expect(earlier!.isConnected).toBe(false)
})
