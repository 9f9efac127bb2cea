// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { closeEditor, show } from '../ui/form.fixture'
import { useAuthStore } from './auth'
import { NotLoaded } from './NotLoaded'

afterEach(closeEditor)

test('whoever has signed in anew isn’t told any longer to do so', async () => {
  const load = vi.fn()
  await show(<NotLoaded failure={new Error('signed out')} isLoading={false} onRetry={load} />)
  // A new token alone triggers nothing, since the subscription compares only `signInsAnew`.
  await act(async () => useAuthStore.setState({ accessToken: 'renewed' }))
  expect(load).not.toHaveBeenCalled()
  // The count going from 0 to 1 asks again at once, long before the ten-second timer would.
  await act(async () => useAuthStore.setState({ signInsAnew: 1 }))
  expect(load).toHaveBeenCalledOnce()
})
