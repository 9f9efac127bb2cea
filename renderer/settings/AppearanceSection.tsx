/*
 * Draws the controls for theme mode, background, primary colour and font size from the appearance
 * preferences in the settings store. A choice goes back through updateAppearance, and the store's
 * new value then redraws the controls, so the section keeps no copy of its own. The theme mode
 * goes through changeThemeMode first, which turns the old mode, the new one and the system's
 * scheme into the change to store. The font size is the exception in timing: FontSizeChoice shows
 * a passing size at once and hands it on after a pause.
 */
import { DesktopOutlined, FontSizeOutlined, MoonOutlined, SunOutlined } from '@ant-design/icons'
import { Segmented, Slider } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { AppearancePreferences } from '../../bridge/records/settings'
import { Field } from '../ui/Field'
import { useDebouncedCallback } from '../ui/use-debounced-callback'
import {
  changeThemeMode,
  DARK_PRESET_BACKGROUNDS,
  isDarkScheme,
  LIGHT_PRESET_BACKGROUNDS,
  PRESET_PRIMARY_COLORS,
} from './appearance'
import { ColorChoice } from './ColorChoice'
import styles from './settings.module.css'
import { useSettingsStore } from './store/settings'

/**
 * Spread into the Slider as its props. The outer marks, 12 and 24, stand at the two ends of this
 * range, so a change of the range needs a look at the marks too.
 */
const FONT_SIZE = { min: 12, max: 24, step: 1 }
/** ms; somebody who taps an arrow key goes on within it. */
const PAUSE = 300

/** How the window looks. */
export function AppearanceSection() {
  const { t } = useTranslation('settings')
  const appearance = useSettingsStore((state) => state.preferences.appearance)
  // Taken without subscribing: only a change of the appearance selected above redraws the section
  // through this store.
  const { updateAppearance } = useSettingsStore.getState()
  const { themeMode, background, primaryColor, fontSize } = appearance
  // Read once per render, so changeThemeMode and the choice of presets judge by the same answer.
  const systemIsDark = matchMedia('(prefers-color-scheme: dark)').matches

  return (
    <>
      <Field label={t('appearance.themeMode')}>
        <Segmented<AppearancePreferences['themeMode']>
          block
          aria-label={t('appearance.themeMode')}
          value={themeMode}
          options={[
            { value: 'light', icon: <SunOutlined aria-hidden />, label: t('appearance.light') },
            { value: 'dark', icon: <MoonOutlined aria-hidden />, label: t('appearance.dark') },
            { value: 'system', icon: <DesktopOutlined aria-hidden />, label: t('appearance.followSystem') },
          ]}
          onChange={(mode) => updateAppearance(changeThemeMode(themeMode, mode, systemIsDark))}
        />
      </Field>
      <ColorChoice
        label={t('appearance.bgColor')}
        value={background}
        presets={isDarkScheme(themeMode, systemIsDark) ? DARK_PRESET_BACKGROUNDS : LIGHT_PRESET_BACKGROUNDS}
        onChange={(color) => updateAppearance({ background: color })}
      />
      <ColorChoice
        label={t('appearance.primaryColor')}
        value={primaryColor}
        presets={PRESET_PRIMARY_COLORS}
        onChange={(color) => updateAppearance({ primaryColor: color })}
      />
      <FontSizeChoice value={fontSize} onChange={(size) => updateAppearance({ fontSize: size })} />
    </>
  )
}

interface FontSizeChoiceProps {
  /** px */
  readonly value: number
  /**
   * Called once a choice has rested for PAUSE, not for each step of the slider.
   */
  onChange(size: number): void
}

function FontSizeChoice({ value, onChange }: FontSizeChoiceProps) {
  const { t } = useTranslation('settings')
  // The window takes on a size when pointer and keys have come to rest: it is drawn anew for each one.
  const [passing, setPassing] = useState<number>()
  // While the slider moves, the passing size wins over the stored one: with 14 stored and the
  // handle at 18, slider and text show 18 although the window is still drawn at 14.
  const size = passing ?? value
  // Clears the passing size only if it is still the one being handed on. If 18 was chosen and the
  // handle has since moved to 20, passing stays 20 and the handle doesn't jump back; otherwise it
  // becomes undefined and the stored value shows again.
  const chooseSoon = useDebouncedCallback((chosen: number) => {
    setPassing((current) => (current === chosen ? undefined : current))
    onChange(chosen)
  }, PAUSE)
  return (
    <Field label={t('appearance.fontSize')} icon={<FontSizeOutlined aria-hidden />}>
      <Slider
        {...FONT_SIZE}
        className={styles.slider}
        ariaLabelForHandle={t('appearance.fontSize')}
        tooltip={{ formatter: null }}
        marks={{
          12: t('appearance.small'),
          14: t('appearance.default'),
          18: t('appearance.large'),
          24: t('appearance.extraLarge'),
        }}
        value={size}
        onChange={setPassing}
        onChangeComplete={chooseSoon}
      />
      <output className={styles.dim}>{t('appearance.fontSizePx', { size })}</output>
    </Field>
  )
}
