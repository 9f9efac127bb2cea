/*
 * Renders a bar with the mode buttons, the output chooser and the full-screen button. It reads
 * mode, outputs and choice from the phone store and hands changes to `switchMode` and
 * `chooseProfile`, which write to that store and tell the service, so the bar keeps no selection
 * of its own.
 */
import { useTranslation } from 'react-i18next'
import type { ViewMode } from '../../../bridge/phones/messages'
import { chooseProfile, switchMode } from '../connection'
import { isLineLost, usePhone } from '../phone-store'
import { AUTOMATIC, BUILT_IN } from '../profile-choice'
import styles from './ControlsBar.module.css'
import { LostLine } from './LostLine'
import { toggleFullScreen, useFullScreen } from './use-full-screen'

const MODES: readonly ViewMode[] = ['projector', 'preview']

interface ControlsBarProps {
  readonly isShown: boolean
  /** it takes taps */
  readonly isReady: boolean
}

/**
 * A lost line in preview mode overrides both props: the bar counts as shown and takes taps even if
 * they say otherwise, with the notice in the chooser's place. Otherwise `isShown` only sets the
 * look, and taps depend on `isReady` alone.
 */
export function ControlsBar({ isShown, isReady }: ControlsBarProps) {
  const { t } = useTranslation('sync')
  const current = usePhone((state) => state.mode)
  const isFullScreen = useFullScreen()
  // Over the wall's picture it would hide words.
  const saysLost = usePhone((state) => isLineLost(state) && state.mode === 'preview')
  return (
    <footer className={styles.controls} data-shown={isShown || saysLost} inert={!isReady && !saysLost}>
      <div className={styles.modes}>
        {MODES.map((mode) => (
          <button key={mode} type="button" aria-pressed={mode === current} onClick={() => switchMode(mode)}>
            {t(mode)}
          </button>
        ))}
      </div>
      {saysLost ? <LostLine /> : <ProfileChooser />}
      <button type="button" className={styles.fullScreen} onClick={toggleFullScreen}>
        <svg viewBox="0 0 20 20" aria-hidden="true">
          <path
            d={
              isFullScreen
                ? 'M7 2v5H2M13 2v5h5M7 18v-5H2M13 18v-5h5'
                : 'M2 7V2h5M18 7V2h-5M2 13v5h5M18 13v5h-5'
            }
          />
        </svg>
        {t(isFullScreen ? 'exitFullscreen' : 'fullscreen')}
      </button>
    </footer>
  )
}

function ProfileChooser() {
  const { t } = useTranslation('sync')
  const profiles = usePhone((state) => state.profiles)
  // The entry in force, not the one last chosen: if 'stage' was chosen and the list lacks it, this
  // is AUTOMATIC, which has an option to match.
  const entry = usePhone((state) => state.choice.entry)
  if (profiles.length === 0) return null
  return (
    <select
      title={t('selectProfile')}
      aria-label={t('selectProfile')}
      value={entry}
      onChange={({ target }) => {
        chooseProfile(target.value)
        // The bar may hide again.
        target.blur()
      }}
    >
      <option value={AUTOMATIC}>{t('autoMatch')}</option>
      <option value={BUILT_IN}>{t('default')}</option>
      {profiles.map(({ id, name, canvasWidth, canvasHeight }) => (
        <option key={id} value={id}>
          {`${name} (${canvasWidth}×${canvasHeight})`}
        </option>
      ))}
    </select>
  )
}
