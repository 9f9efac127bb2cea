// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { useCloudFileStore } from '../../../cloud/cloud-file'
import { closeEditor, show } from '../../../ui/form.fixture'
import { useSpaceFiles } from './use-space-files'

/** Answers the requests for the list, in any order. */
const answers: ((names: readonly string[]) => void)[] = []

vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
vi.stubGlobal('authAPI', { getToken: async () => 'fresh' })
// Each request for the list waits until the test answers it. Its resolver is pushed in the order
// of asking, so answers[0] belongs to the first request. Other addresses get an empty object at
// once.
vi.stubGlobal('fetch', async (address: string) => {
  if (!address.endsWith('/files')) return Response.json({})
  const names = await new Promise<readonly string[]>((resolve) => answers.push(resolve))
  return Response.json({ files: names.map((name) => ({ id: name, name })) })
})
afterEach(closeEditor)

function Names() {
  const { files, isLoading, loadFiles } = useSpaceFiles('s1')
  return (
    <button type="button" onClick={loadFiles}>
      {isLoading ? 'loading' : files.map(({ name }) => name).join()}
    </button>
  )
}

test('an older list that comes late doesn’t take the place of a newer one', async () => {
  await show(<Names />)
  const names = document.querySelector('button')!
  const reload = () => act(async () => names.click())
  const answer = (request: number, ...files: string[]) => act(async () => answers[request](files))

  // The first request, made on mounting, is still waiting when this click sends the second.
  await reload()
  await answer(1, 'a.qz', 'b.qz')
  // The first request is answered last, and its shorter list has to be dropped.
  await answer(0, 'a.qz')
  expect(names.textContent).toBe('a.qz,b.qz')
})

test('a programme that the editor saves meanwhile is in the list', async () => {
  // Both tests share the array. It is emptied before mounting so that index 0 is this test's own
  // first request.
  answers.length = 0
  await show(<Names />)
  await act(async () => answers[0]([]))
  // Counting a save has to make the hook ask again; without that there would be no answers[1] to
  // call below.
  await act(async () => useCloudFileStore.getState().countSave())
  await act(async () => answers[1](['Sunday.qz']))
  expect(document.querySelector('button')!.textContent).toBe('Sunday.qz')
})
