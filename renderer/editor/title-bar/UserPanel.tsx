/*
 * Draws the signed-in user's avatar as a button that opens the account tab of the settings. The
 * user comes from the auth store, while the displayed name and picture come from a profile that is
 * loaded separately. Until that has arrived the avatar is drawn from the e-mail address alone.
 */
import { Tooltip } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAuthStore } from '../../cloud/auth'
import { AvatarDisplay } from '../../settings/account/AvatarDisplay'
import { loadProfile, type Profile } from '../../settings/account/profile'
import { useSettingsStore } from '../../settings/store/settings'
import { useNetworkStore } from '../../system/network-store'
import styles from './TitleBar.module.css'

const LETTER = { fontSize: 12 }

/** The signed-in person, and the way to their account. */
export function UserPanel() {
  const { t } = useTranslation('common')
  const user = useAuthStore((state) => state.user)
  const isReachable = useNetworkStore((state) => state.serverReachable)
  // Null until the first load succeeds. A failed load leaves it as it was.
  const [profile, setProfile] = useState<Profile | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again once the platform answers, and for somebody else
  useEffect(() => {
    loadProfile().then(setProfile, () => {
      // Without the platform the letter will do.
    })
  }, [isReachable, user?.id])

  // Must stay below the hooks, since React needs the same hooks in the same order on every render,
  // signed in or not.
  if (!user) return null

  const openAccount = () => {
    // The tab is chosen before the settings open, so they come up on the account.
    const { setActiveTab, setSettingsOpen } = useSettingsStore.getState()
    setActiveTab('account')
    setSettingsOpen(true)
  }

  return (
    <Tooltip title={t('user.accountSettings')}>
      <button
        type="button"
        className={styles.user}
        aria-label={t('user.accountSettings')}
        onClick={openAccount}
      >
        <AvatarDisplay
          email={user.email}
          displayName={profile?.display_name}
          avatarUrl={profile?.avatar_url}
          size={22}
          style={LETTER}
        />
      </button>
    </Tooltip>
  )
}
