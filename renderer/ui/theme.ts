import { type ConfigProviderProps, theme } from 'antd'
import enUS from 'antd/locale/en_US'
import zhCN from 'antd/locale/zh_CN'
import zhTW from 'antd/locale/zh_TW'
import type { AppearancePreferences } from '../../bridge/records/settings'
import { makeReadable } from '../program/contrast'

/** Shifts every channel of a "#rrggbb" colour by the same amount, within 0 to 255. */
export function adjustColor(hex: string, amount: number): string {
  const channel = (start: number) => {
    const value = Number.parseInt(hex.slice(start, start + 2), 16) + amount
    return Math.min(255, Math.max(0, value)).toString(16).padStart(2, '0')
  }
  return `#${channel(1)}${channel(3)}${channel(5)}`
}

/** The size at which a rem is 10 px. */
const USUAL_FONT_SIZE = 14

type Look = Pick<AppearancePreferences, 'background' | 'primaryColor' | 'fontSize'>

/**
 * What the root element gives the style sheets: the colours that derive from those the user chose, and the size of a
 * rem, which grows with the letters.
 */
export function themeVariables(
  { background, primaryColor, fontSize }: Look,
  dark: boolean,
): Record<string, string> {
  const shifted = (onDark: number, onLight: number) => adjustColor(background, dark ? onDark : onLight)
  return {
    'font-size': `${(10 * fontSize) / USUAL_FONT_SIZE}px`,
    '--qz-bg-base': background,
    '--qz-bg-elevated': shifted(10, -8),
    '--qz-bg-surface': shifted(21, -18),
    '--qz-bg-border': shifted(30, -30),
    '--qz-text': dark ? '#e0e0e0' : '#1f1f1f',
    '--qz-text-secondary': dark ? '#999999' : '#666666',
    '--qz-text-soft': dark ? '#b4b4b4' : '#555555',
    '--qz-blue': primaryColor,
    ...accentVariables(primaryColor, shifted(21, -18)),
    '--qz-scrollbar': dark ? 'rgba(255, 255, 255, 0.1)' : 'rgba(0, 0, 0, 0.15)',
    '--qz-scrollbar-hover': dark ? 'rgba(255, 255, 255, 0.25)' : 'rgba(0, 0, 0, 0.3)',
    '--qz-hover': dark ? 'rgba(255, 255, 255, 0.05)' : 'rgba(0, 0, 0, 0.04)',
  }
}

/** The user's colour as text on any plane, and as a ground for white text. */
const accentVariables = (primaryColor: string, plane: string) => ({
  '--qz-blue-text': makeReadable(primaryColor, plane),
  '--qz-blue-solid': makeReadable(primaryColor, '#ffffff'),
})

const locales = { 'zh-CN': zhCN, 'zh-TW': zhTW, en: enUS }

/** The UI kit in the program's manner: flat planes that differ in tone, square corners, one blue. */
export function kitConfiguration(
  appearance: AppearancePreferences,
  dark: boolean,
  language: string,
): ConfigProviderProps {
  const { background, primaryColor, fontSize } = appearance
  const shifted = (onDark: number, onLight: number) => adjustColor(background, dark ? onDark : -onLight)
  const panel = shifted(10, 8)
  const raised = shifted(21, 18)
  const line = shifted(30, 30)
  const edge = shifted(58, 52)
  const text = dark ? '#e0e0e0' : '#1f1f1f'
  const dim = dark ? '#999999' : '#666666'
  const accent = accentVariables(primaryColor, raised)
  const [accentText, accentSolid] = [accent['--qz-blue-text'], accent['--qz-blue-solid']]
  const float = `0 0 0 1px ${line}, 0 12px 32px rgba(0, 0, 0, ${dark ? 0.5 : 0.14})`

  return {
    locale: locales[language as keyof typeof locales] ?? zhCN,
    // The kit would write "取 消" for "取消".
    button: { autoInsertSpace: false },
    theme: {
      // Its rules come as a file, kit.css: making them in the page takes a fifth of a second at each start.
      zeroRuntime: true,
      hashed: false,
      algorithm: dark ? theme.darkAlgorithm : theme.defaultAlgorithm,
      token: {
        colorPrimary: primaryColor,
        colorBgBase: background,
        fontSize,
        // Large letters need taller buttons and fields.
        controlHeight: Math.max(32, fontSize + 18),
        borderRadius: 0,
        fontFamily: '"Noto Sans SC Variable", "PingFang SC", "Microsoft YaHei", sans-serif',
        colorText: text,
        colorTextSecondary: dim,
        colorTextTertiary: dim,
        colorTextQuaternary: dark ? '#757575' : '#8c8c8c',
        colorTextPlaceholder: dark ? '#868686' : '#747474',
        colorBgContainer: background,
        colorBgElevated: dark ? panel : background,
        colorBorder: edge,
        colorBorderSecondary: line,
        colorSplit: line,
        colorInfo: primaryColor,
        ...(!dark && { colorError: '#cf1322' }),
        colorLink: accentText,
        colorPrimaryText: accentText,
        boxShadow: float,
        boxShadowSecondary: float,
        boxShadowTertiary: 'none',
        colorPrimaryBorder: primaryColor,
        lineWidthFocus: 2,
        controlOutline: primaryColor,
        controlOutlineWidth: 1,
        motionDurationFast: '0.1s',
        motionDurationMid: '0.15s',
        motionDurationSlow: '0.25s',
      },
      components: {
        Button: {
          fontWeight: 500,
          primaryShadow: 'none',
          defaultShadow: 'none',
          dangerShadow: 'none',
          borderColorDisabled: 'transparent',
          defaultBg: raised,
          defaultBorderColor: raised,
          defaultHoverBg: line,
          defaultHoverBorderColor: line,
          defaultHoverColor: text,
          colorPrimary: accentSolid,
          colorPrimaryHover: adjustColor(accentSolid, dark ? 16 : -16),
          colorPrimaryActive: adjustColor(accentSolid, -24),
          colorLink: accentText,
        },
        Card: { headerHeight: 40, headerFontSize: 14, headerPadding: 16, bodyPadding: 16 },
        Tabs: {
          itemColor: dim,
          itemSelectedColor: accentText,
          itemHoverColor: accentText,
          itemActiveColor: accentText,
          horizontalItemGutter: 20,
        },
        Radio: { colorPrimary: accentText },
        Slider: { railSize: 2, railBg: edge, trackBg: primaryColor, handleColor: primaryColor },
        Progress: { lineBorderRadius: 0 },
        // The hint of a button that has opened a dialog would stay above it until the pointer moves.
        Tooltip: { zIndexPopup: 999 },
      },
    },
  }
}
