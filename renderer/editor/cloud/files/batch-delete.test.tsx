// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { button, closeEditor, show } from '../../../ui/form.fixture'
import { useFileActions } from './use-file-actions'

vi.stubGlobal('church', { onEscape: () => {} })
vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
vi.stubGlobal('authAPI', { getToken: async () => 'fresh' })
afterEach(closeEditor)

const loadFiles = vi.fn()
const keepTicked = vi.fn()

/**
 * The hook needs a component to run in; this one offers three files for deletion with a click.
 */
function DeleteAll() {
  const { askToDeleteAll } = useFileActions('s1', loadFiles)
  return <button type="button" aria-label="all" onClick={() => askToDeleteAll(['a', 'b', 'c'], keepTicked)} />
}

test('a deletion that fails halfway shows what is left, and keeps only that ticked', async () => {
  // Only the request for "b" is refused. The empty object that "a" and "c" get counts as deleted,
  // because it isn't undefined.
  vi.stubGlobal('fetch', async (address: string) =>
    address.endsWith('/b') ? Response.json({ error: '没有权限' }, { status: 403 }) : Response.json({}),
  )
  await show(<DeleteAll />)
  await act(async () => button('all')!.click())
  await act(async () => button('Delete')!.click())
  // The requests are still settling after the click, so this waits for the callback. The list is
  // reloaded right after it, which lets the next line check without waiting.
  await vi.waitFor(() => expect(keepTicked).toHaveBeenCalledWith(['b']))
  expect(loadFiles).toHaveBeenCalledOnce()
  expect(document.body.textContent).toContain('没有权限')
})
