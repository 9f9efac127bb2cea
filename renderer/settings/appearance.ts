import type { AppearancePreferences } from '../../bridge/records/settings'

export const DARK_PRESET_BACKGROUNDS = ['#1e1e1e', '#0d1117', '#1a1a2e', '#16213e', '#2d2d2d', '#282c34']
export const LIGHT_PRESET_BACKGROUNDS = ['#ffffff', '#fafafa', '#f5f5f0', '#f0f5ff', '#f6ffed', '#fff7e6']
export const PRESET_PRIMARY_COLORS = ['#1890ff', '#52c41a', '#722ed1', '#eb2f96', '#fa8c16', '#13c2c2']

type ThemeMode = AppearancePreferences['themeMode']

export const isDarkScheme = (mode: ThemeMode, systemIsDark: boolean) =>
  mode === 'dark' || (mode === 'system' && systemIsDark)

export const defaultBackground = (isDark: boolean) => (isDark ? '#1e1e1e' : '#ffffff')

/** A background that was chosen for a dark window is no good in a light one, and the other way round. */
export function changeThemeMode(
  from: ThemeMode,
  to: ThemeMode,
  systemIsDark: boolean,
): Partial<AppearancePreferences> {
  const isDark = isDarkScheme(to, systemIsDark)
  if (isDark === isDarkScheme(from, systemIsDark)) return { themeMode: to }
  return { themeMode: to, background: defaultBackground(isDark) }
}
