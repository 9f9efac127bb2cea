/*
 * Shows the signed-in user's picture, email, device name and binding time, followed by the
 * invitations and the way to unbind the device. Email and device data come from the auth store and
 * follow it; the name and picture come from a profile that is loaded once on mounting.
 */
import { CalendarOutlined, DesktopOutlined, MailOutlined } from '@ant-design/icons'
import { Divider } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAuthStore } from '../../cloud/auth'
import { getSystemLanguageSnapshot } from '../../texts/language'
import styles from './account.module.css'
import { ChangeableAvatar } from './ChangeableAvatar'
import { InvitationSection } from './InvitationSection'
import { loadProfile, type Profile } from './profile'
import { UnbindDevice } from './UnbindDevice'

/** Who is signed in, and on which device. */
export function AccountInfoSection() {
  const { t } = useTranslation('settings')
  const email = useAuthStore((state) => state.user?.email)
  const deviceName = useAuthStore((state) => state.deviceName)
  const boundAt = useAuthStore((state) => state.boundAt)
  // Stays null when loading fails, and the avatar then has only the email to go by. A new picture
  // is merged into it, which works from null too, as spreading null adds nothing.
  const [profile, setProfile] = useState<Profile | null>(null)

  useEffect(() => {
    // Without the platform the initials will do.
    loadProfile().then(setProfile, () => {})
  }, [])

  // A missing value is passed through and drawn as '-'; boundAt is tested first so that no date is
  // made from nothing. The time is written in the manner of the system's language, not that of the
  // interface. The label is also the row's key.
  const fields = [
    { icon: <MailOutlined aria-hidden />, label: t('account.email'), value: email },
    { icon: <DesktopOutlined aria-hidden />, label: t('account.deviceName'), value: deviceName },
    {
      icon: <CalendarOutlined aria-hidden />,
      label: t('account.bindTime'),
      value: boundAt && new Date(boundAt).toLocaleString(getSystemLanguageSnapshot()),
    },
  ]

  return (
    <>
      <div className={styles.account}>
        <ChangeableAvatar
          displayName={profile?.display_name}
          email={email}
          avatarUrl={profile?.avatar_url}
          onChange={(avatar_url) => setProfile((known) => ({ ...known, avatar_url }))}
        />
        <dl className={styles.fields}>
          {fields.map(({ icon, label, value }) => (
            <div key={label}>
              <dt>
                {icon} {label}
              </dt>
              <dd>{value || '-'}</dd>
            </div>
          ))}
        </dl>
      </div>
      <Divider titlePlacement="start" plain>
        {t('account.inviteFriends')}
      </Divider>
      <InvitationSection />
      <hr />
      <UnbindDevice />
    </>
  )
}
