// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { SETTINGS_KEY } from '../../system/page-storage'
import { DEFAULT_APPEARANCE, DEFAULT_PREFERENCES } from './preferences'

/**
 * Makes a protected text differ from the plain one: 'sk-123' becomes 'protected:321-ks', so a
 * search of the storage for 'sk-123' finds only a key that was stored unprotected.
 */
const inReverse = (text: string) => [...text].reverse().join('')
const secretStore = {
  available: async () => true,
  protect: async (text: string) => `protected:${inReverse(text)}`,
  reveal: async (text: string) => inReverse(text.replace('protected:', '')),
}

/** Loads the store anew, as each window of the program does. */
async function openWindow() {
  // Empties the module cache, so that the import below runs the modules again. Each window thus
  // has its own state, including the keys it hasn't stored yet, while all share one localStorage.
  vi.resetModules()
  const { useSettingsStore } = await import('./settings')
  return useSettingsStore
}

/**
 * To be called before openWindow, so that the new store finds the record. It has no showSafeZone,
 * which readSettings takes as false.
 */
const store = (preferences: object) =>
  localStorage.setItem(SETTINGS_KEY, JSON.stringify({ state: { preferences }, version: 0 }))
/**
 * Undefined when there is no record at all, which the tests use to show that nothing was written.
 */
const storedState = () => JSON.parse(localStorage.getItem(SETTINGS_KEY) ?? 'null')?.state
/**
 * Takes in each record, also the keys and a damaged one put aside, so that a key can't hide under
 * another name.
 */
const everythingStored = () => JSON.stringify({ ...localStorage })

/** Tells the windows of this page what another window has stored, as the browser does. */
function announce(key: string, oldValue: string | null) {
  // A browser sends this event only to other documents. Here all windows share a page, so it is
  // sent by hand and reaches each of them. It carries no new value: that has to be read from the
  // storage.
  window.dispatchEvent(new StorageEvent('storage', { key, oldValue }))
}

// Storage and globals must be ready before a test opens its first window.
beforeEach(() => {
  localStorage.clear()
  vi.stubGlobal('secrets', secretStore)
  vi.stubGlobal('church', { systemLanguage: 'en-US' })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe('a window starts with', () => {
  test('the defaults, and stores nothing by itself', async () => {
    const settings = await openWindow()
    expect(settings.getState().preferences).toEqual(DEFAULT_PREFERENCES)
    expect(storedState()).toBeUndefined()
  })

  test('what the last one left, completed', async () => {
    store({
      appearance: { themeMode: 'light' },
      language: 'en',
      aiProviders: { gemini: { enabled: true, model: null }, unheardOf: { enabled: true } },
      aiFeatureBindings: { sermon: { providerId: 'gemini', modelOverride: '' } },
      onboarding: { completed: true, hints: { songSearch: true } },
      lastAIRoleId: 'scholar',
    })
    const { preferences } = (await openWindow()).getState()
    // languageMode becomes 'manual' although the default is 'auto': the record names a language
    // but no mode, and the migration takes that as a choice.
    expect(preferences).toMatchObject({
      appearance: { themeMode: 'light', fontSize: 14 },
      language: 'en',
      languageMode: 'manual',
      aiFeatureBindings: { sermon: { providerId: 'gemini' }, arrangement: { providerId: '' } },
      onboarding: { completed: true, step: 0, hints: { songSearch: true, stylePanel: false } },
      analyticsEnabled: true,
      lastAIRoleId: 'scholar',
    })
    // The stored null has overridden the default model in the merge and is then replaced by the
    // provider's default name.
    expect(preferences.aiProviders.gemini).toMatchObject({ enabled: true, model: 'gemini-2.0-flash' })
    // Compares the order too, and shows that unheardOf is gone.
    expect(Object.keys(preferences.aiProviders)).toEqual(Object.keys(DEFAULT_PREFERENCES.aiProviders))
  })

  test('the defaults when the record is damaged, which is put aside', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    localStorage.setItem(SETTINGS_KEY, '{"state":{"pref')
    const settings = await openWindow()
    settings.getState().setShowSafeZone(true)
    // readSettings answers null for the damaged text, so there is nothing to lay the change over,
    // and the new record is a whole one made from the defaults.
    expect(storedState()).toMatchObject({ showSafeZone: true, preferences: { language: 'zh-CN' } })
    expect(localStorage.getItem(`${SETTINGS_KEY}-damaged`)).toBe('{"state":{"pref')
  })

  test('the default for an appearance that no window could be drawn with', async () => {
    store({ appearance: { background: null, primaryColor: 5, fontSize: 18 } })
    const settings = await openWindow()
    expect(settings.getState().preferences.appearance).toEqual({ ...DEFAULT_APPEARANCE, fontSize: 18 })
  })
})

test('only preferences and safe zone are stored', async () => {
  const settings = await openWindow()
  settings.getState().setSettingsOpen(true)
  // Whether the settings are open belongs to the window alone, so no record comes of it.
  expect(storedState()).toBeUndefined()
  settings.getState().setAnalyticsEnabled(false)
  expect(Object.keys(storedState())).toEqual(['preferences', 'showSafeZone'])
})

test('two windows keep each other’s changes', async () => {
  const editor = await openWindow()
  // Opened before the editor changes anything, so this window holds an old copy when it stores its
  // own changes.
  const sermon = await openWindow()
  editor.getState().updateAppearance({ fontSize: 18 })
  editor.getState().updateAIProvider('ollama', { enabled: true })
  sermon.getState().updatePreferences({ lastAIRoleId: 'poet' })
  // For this window fontSize is 14 before and after, so layChanges leaves the stored 18 alone;
  // only primaryColor differs and is written.
  sermon.getState().updateAppearance({ primaryColor: '#ff0000' })

  expect(storedState().preferences).toMatchObject({
    appearance: { fontSize: 18, primaryColor: '#ff0000' },
    aiProviders: { ollama: { enabled: true } },
    lastAIRoleId: 'poet',
  })
  // Either window may still lack what the other has changed until it reads the record again.
  announce(SETTINGS_KEY, null)
  expect(editor.getState().preferences).toEqual(sermon.getState().preferences)
})

describe('the key of a provider', () => {
  const keyIn = (settings: Awaited<ReturnType<typeof openWindow>>) =>
    settings.getState().preferences.aiProviders.openai.apiKey

  async function rememberKey(apiKey: string) {
    const settings = await openWindow()
    settings.getState().updateAIProvider('openai', { apiKey })
    // Protecting takes a moment. Without this wait the next window could open before the key is
    // stored, and a search for plain text would prove little.
    await vi.waitFor(() => expect(everythingStored()).toContain(`protected:${inReverse(apiKey)}`))
    return settings
  }

  test('is never stored in plain text and is there in the next window', async () => {
    await rememberKey('sk-123')
    expect(everythingStored()).not.toContain('sk-123')
    const next = await openWindow()
    await vi.waitFor(() => expect(keyIn(next)).toBe('sk-123'))
  })

  test('survives changes made before it could be read', async () => {
    await rememberKey('sk-123')
    // Replaced at once, since a promise runs its executor immediately; the call further down
    // therefore releases the promise.
    let unlock = () => {}
    const unlocked = new Promise<void>((resolve) => {
      unlock = resolve
    })
    vi.stubGlobal('secrets', {
      ...secretStore,
      // Set only after the key was stored, so that reading it is held up, but protecting it was
      // not.
      reveal: (text: string) => unlocked.then(() => secretStore.reveal(text)),
    })
    const impatient = await openWindow()
    // The settings record never carries the key, so it is empty until the secret store answers.
    expect(keyIn(impatient)).toBe('')
    // Stores another field while the key still looks empty. That must not count as clearing it:
    // the protected text stays the same, and so revealKey still hands the key over afterwards.
    impatient.getState().updateAIProvider('openai', { enabled: true })
    unlock()
    await vi.waitFor(() => expect(keyIn(impatient)).toBe('sk-123'))
    const next = await openWindow()
    await vi.waitFor(() => expect(keyIn(next)).toBe('sk-123'))
  })

  test('is the newest one, however long each takes to protect', async () => {
    // The first key takes longest, so they finish in reverse: 'sk-9', then 'sk', then 's'. The
    // last two find that they are no longer the newest and write nothing.
    const delays = [40, 20, 0]
    vi.stubGlobal('secrets', {
      ...secretStore,
      protect: async (text: string) => {
        await new Promise((resolve) => setTimeout(resolve, delays.shift()))
        return secretStore.protect(text)
      },
    })
    const settings = await openWindow()
    // Not awaited, so that all three are being protected at the same time.
    for (const apiKey of ['s', 'sk', 'sk-9']) settings.getState().updateAIProvider('openai', { apiKey })
    // Longer than the slowest delay of 40, so that a late key would have done its damage by now.
    await new Promise((resolve) => setTimeout(resolve, 60))
    const next = await openWindow()
    await vi.waitFor(() => expect(keyIn(next)).toBe('sk-9'))
  })

  test('goes when it is cleared, in other windows too', async () => {
    const other = await rememberKey('sk-123')
    const settings = await openWindow()
    await vi.waitFor(() => expect(keyIn(settings)).toBe('sk-123'))
    // Taken before the key goes: revealProviderKeys can notice a vanished provider only by
    // comparing with the earlier record.
    const before = localStorage.getItem('selvane-ai-keys')
    settings.getState().updateAIProvider('openai', { apiKey: '' })
    announce('selvane-ai-keys', before)
    // Needs no waiting, because a cleared key is passed on without asking the secret store.
    expect(keyIn(other)).toBe('')
    expect(everythingStored()).not.toContain('protected:')
  })

  test('left in plain text by an earlier version works and is then protected', async () => {
    store({ aiProviders: { openai: { apiKey: 'sk-old', enabled: true } } })
    const settings = await openWindow()
    // There at once, since it comes straight from the settings record and needs no revealing.
    expect(keyIn(settings)).toBe('sk-old')
    // The plain key is dropped only after the protected one is written, so a failure in between
    // can't lose it.
    await vi.waitFor(() => expect(everythingStored()).not.toContain('sk-old'))
    // Dropping the key empties that one field and leaves the provider's others.
    expect(storedState().preferences.aiProviders.openai.enabled).toBe(true)
    const next = await openWindow()
    await vi.waitFor(() => expect(keyIn(next)).toBe('sk-old'))
  })

  test('works without a secret store until the window closes', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    vi.stubGlobal('secrets', { ...secretStore, protect: () => Promise.reject(new Error('no secret store')) })
    const settings = await openWindow()
    settings.getState().updateAIProvider('openai', { apiKey: 'sk-123' })
    // The warning marks the end of the attempt; only then does a look at the storage mean
    // anything.
    await vi.waitFor(() => expect(console.warn).toHaveBeenCalled())
    expect(keyIn(settings)).toBe('sk-123')
    expect(everythingStored()).not.toContain('sk-123')
  })
})

test('choosing a language switches the texts; following the system keeps the choice', async () => {
  const settings = await openWindow()
  // Imported after openWindow, which empties the module cache: before it, this would be another
  // instance than the store's.
  const { default: i18n } = await import('../../texts')
  settings.getState().setLanguage('zh-HK')
  await vi.waitFor(() => expect(i18n.language).toBe('zh-TW'))
  settings.getState().setLanguage('auto')
  await vi.waitFor(() => expect(i18n.language).toBe('en'))
  // The texts follow the system's 'en-US', yet the record keeps the language chosen last.
  expect(settings.getState().preferences).toMatchObject({ language: 'zh-TW', languageMode: 'auto' })
})

test('starting the guidance anew keeps dismissed hints', async () => {
  const settings = await openWindow()
  const { preferences, setOnboardingStep, setPrimaryUseCase, resetOnboarding } = settings.getState()
  const hints = { ...DEFAULT_PREFERENCES.onboarding.hints, songSearch: true }
  // Set directly, as the test is about what the reset does with a hint, not about how it was
  // dismissed.
  settings.setState({ preferences: { ...preferences, onboarding: { ...preferences.onboarding, hints } } })
  setOnboardingStep(4)
  setPrimaryUseCase('blank')
  resetOnboarding()
  // Compared exactly, so a use case left over from before the reset would fail here.
  expect(storedState().preferences.onboarding).toEqual({
    completed: false,
    step: 0,
    hints,
    isWished: true,
  })
})
