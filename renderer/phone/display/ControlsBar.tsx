import { useTranslation } from 'react-i18next'
import { followProfile, switchMode } from '../connection'
import { usePhone, type ViewMode } from '../phone-store'
import { AUTOMATIC, BUILT_IN } from '../profile-choice'
import { toggleFullScreen, useFullScreen } from './use-full-screen'

const MODES: readonly ViewMode[] = ['projector', 'preview']

export function ControlsBar({ isShown }: { readonly isShown: boolean }) {
  const { t } = useTranslation('sync')
  const current = usePhone((state) => state.mode)
  const isFullScreen = useFullScreen()
  return (
    <footer className="controls" data-shown={isShown} inert={!isShown}>
      <div className="modes">
        {MODES.map((mode) => (
          <button key={mode} type="button" aria-pressed={mode === current} onClick={() => switchMode(mode)}>
            {t(mode)}
          </button>
        ))}
      </div>
      <ProfileChooser />
      <button type="button" onClick={toggleFullScreen}>
        {t(isFullScreen ? 'exitFullscreen' : 'fullscreen')}
      </button>
    </footer>
  )
}

function ProfileChooser() {
  const { t } = useTranslation('sync')
  const profiles = usePhone((state) => state.profiles)
  const { isAutomatic, profileId } = usePhone((state) => state.choice)
  if (profiles.length === 0) return null
  return (
    <select
      title={t('selectProfile')}
      aria-label={t('selectProfile')}
      value={isAutomatic ? AUTOMATIC : (profileId ?? BUILT_IN)}
      onChange={({ target }) => followProfile(target.value)}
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
