// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'

// The guidance and the settings store keep state in their modules, so clearing the storage alone
// would let one case leak into the next.
beforeEach(() => {
  localStorage.clear()
  vi.resetModules()
})

test.each([
  ['a newcomer is welcomed', [], true],
  ['a crash that cost the settings the welcome’s end brings no second one', [{ path: '/主日.qz' }], false],
  ['whoever has asked to be led again is welcomed, files or not', [{ path: '/主日.qz' }], true, true],
])('%s', async (_what, recentFiles, isWelcomed, isWished = false) => {
  vi.stubGlobal('church', { getRecentFiles: async () => recentFiles })
  // Imported after the reset, and both from the same fresh registry, so the test holds the very
  // store that the guidance reads.
  const { openWelcomeAtFirstStart, useGuidance } = await import('./guidance')
  const { useSettingsStore } = await import('../../settings/store/settings')
  if (isWished) useSettingsStore.getState().resetOnboarding()
  await openWelcomeAtFirstStart()
  expect(useGuidance.getState().welcomeOpen).toBe(isWelcomed)
  expect(useSettingsStore.getState().preferences.onboarding.completed).toBe(!isWelcomed)
})
