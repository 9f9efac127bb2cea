// @vitest-environment happy-dom
import { App, ConfigProvider } from 'antd'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import i18n from '../../texts'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { useFileState } from './file-state'
import { useSetAsideNotice } from './use-set-aside-notice'

/**
 * The hook takes its `message` from antd's `App`, so it has to be called by a component below
 * that.
 */
function Notice(): null {
  useSetAsideNotice()
  return null
}

afterEach(closeEditor)

test('a notice that has gone doesn’t come back with another language', async () => {
  // With nothing found, `bringBack` answers false before it clears `setAside`. The store therefore
  // still holds the offer when the language changes, and only the effect's dependency on
  // `setAside` alone keeps the notice from being put up again.
  vi.stubGlobal('workingCopy', { findSetAside: async () => null })
  await show(
    <ConfigProvider theme={{ token: { motion: false } }}>
      <App>
        <Notice />
      </App>
    </ConfigProvider>,
  )
  const setAside = { mark: 'm', filePath: '/easter.qz', cloudName: null, isSaved: false } as const
  await act(async () => useFileState.setState({ setAside }))
  expect(document.body.textContent).toContain('"easter.qz" had unsaved changes')
  await press('Restore')
  await vi.waitFor(() => expect(document.body.textContent).not.toContain('easter.qz'))
  await act(async () => i18n.changeLanguage('zh-CN'))
  expect(document.body.textContent).not.toContain('easter.qz')
})
