/*
 * Turns the stored appearance and the system's colour scheme into what is on screen. Once useTheme
 * knows whether the page is dark, one effect may put a default background into the store, one sets
 * the variables and the theme attribute on the root element, and one colours the title bar. A new
 * background comes back through the store, so a further render carries it to the other two.
 */
import { useEffect, useMemo, useState } from 'react'
import { systemAPI } from '../system/system'
import { kitConfiguration, themeVariables } from '../ui/theme'
import { defaultBackground, isDarkScheme } from './appearance'
import { useSettingsStore } from './store/settings'

const darkScheme = '(prefers-color-scheme: dark)'

function useSystemIsDark(): boolean {
  // Read during the first render, so nothing is drawn in the wrong scheme first.
  const [isDark, setDark] = useState(() => matchMedia(darkScheme).matches)
  useEffect(() => {
    const query = matchMedia(darkScheme)
    const follow = () => setDark(query.matches)
    query.addEventListener('change', follow)
    return () => query.removeEventListener('change', follow)
  }, [])
  return isDark
}

/** Keeps page, title bar and UI kit in the user's colours and returns the kit's configuration. */
export function useTheme(language: string) {
  const appearance = useSettingsStore((state) => state.preferences.appearance)
  const updateAppearance = useSettingsStore((state) => state.updateAppearance)
  const systemIsDark = useSystemIsDark()
  const { themeMode, background } = appearance
  const isDark = isDarkScheme(themeMode, systemIsDark)

  // In system mode the background gives way to the scheme's default. Appearance must stay out of
  // the dependencies: this update replaces it, so the effect would run without end.
  useEffect(() => {
    if (themeMode === 'system') updateAppearance({ background: defaultBackground(systemIsDark) })
  }, [themeMode, systemIsDark, updateAppearance])

  useEffect(() => {
    const root = document.documentElement
    for (const [name, value] of Object.entries(themeVariables(appearance, isDark))) {
      root.style.setProperty(name, value)
    }
    root.dataset.theme = isDark ? 'dark' : 'light'
  }, [appearance, isDark])

  useEffect(() => {
    systemAPI.setTitleBarOverlay({ color: background, symbolColor: isDark ? '#cccccc' : '#333333' })
  }, [background, isDark])

  return useMemo(() => kitConfiguration(appearance, isDark, language), [appearance, isDark, language])
}
