import { type ConfigProviderProps, theme } from 'antd'
import enUS from 'antd/locale/en_US'
import zhCN from 'antd/locale/zh_CN'
import zhTW from 'antd/locale/zh_TW'
import type { AppearancePreferences } from '../../bridge/records/settings'

/** Shifts every channel of a "#rrggbb" colour by the same amount, within 0 to 255. */
export function adjustColor(hex: string, amount: number): string {
  const channel = (start: number) => {
    const value = Number.parseInt(hex.slice(start, start + 2), 16) + amount
    return Math.min(255, Math.max(0, value)).toString(16).padStart(2, '0')
  }
  return `#${channel(1)}${channel(3)}${channel(5)}`
}

/** The kit's size of letters unless the user chose another. */
const USUAL_FONT_SIZE = 14

/**
 * What the root element gives the style sheets: the colours that derive from the background the user chose, and the
 * size of a rem, which is 10 px at the usual size of letters.
 */
export function themeVariables(
  background: string,
  dark: boolean,
  fontSize = USUAL_FONT_SIZE,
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
    '--qz-scrollbar': dark ? 'rgba(255, 255, 255, 0.1)' : 'rgba(0, 0, 0, 0.15)',
    '--qz-scrollbar-hover': dark ? 'rgba(255, 255, 255, 0.25)' : 'rgba(0, 0, 0, 0.3)',
    '--qz-hover': dark ? 'rgba(255, 255, 255, 0.05)' : 'rgba(0, 0, 0, 0.04)',
  }
}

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
  const float = `0 0 0 1px ${line}, 0 12px 32px rgba(0, 0, 0, ${dark ? 0.5 : 0.14})`

  return {
    locale: locales[language as keyof typeof locales] ?? zhCN,
    // The kit would write "取 消" for "取消".
    button: { autoInsertSpace: false },
    theme: {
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
        colorLink: dark ? primaryColor : '#0a6fd0',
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
        },
        Card: { headerHeight: 40, headerFontSize: 14, headerPadding: 16, bodyPadding: 16 },
        Tabs: { itemColor: dim, horizontalItemGutter: 20 },
        Slider: { railSize: 2, railBg: edge, trackBg: primaryColor, handleColor: primaryColor },
        Progress: { lineBorderRadius: 0 },
      },
    },
  }
}
