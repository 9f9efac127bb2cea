/*
 * Draws the sign-in card according to the phase that useDeviceSignIn reports: a start button, then
 * the code with ways to copy it and to open the page again, and at last success or an error. The
 * card only shows and forwards; timing, polling and giving up an attempt belong to the hook. It
 * sends nobody on after success, since LoginGate reacts to the auth store by itself.
 */
import { CopyOutlined } from '@ant-design/icons'
import { App, Button, Result, Spin } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { canFriendsCome } from '../../settings/account/invitations'
import { useSettingsStore } from '../../settings/store/settings'
import mark from '../../ui/mark.png'
import { useHasSecretStore } from '../../ui/use-secret-store'
import styles from './login.module.css'
import { useDeviceSignIn } from './use-device-sign-in'

/**
 * The card on a screen of its own; LoginGate puts the same card into a dialog for a renewed
 * sign-in.
 */
export const LoginScreen = () => (
  <div className={`${styles.screen} qz-lamplight`}>
    <LoginCard />
  </div>
)

/** Signs in through the browser: the code shown here is typed there. */
export function LoginCard() {
  const { message } = App.useApp()
  const { t } = useTranslation('common', { keyPrefix: 'login' })
  const { t: tCommon } = useTranslation('common')
  // The attempt lives as long as this card: unmounting it, for instance by closing the dialog,
  // stops the polling.
  const signIn = useDeviceSignIn()
  const isKept = useHasSecretStore()
  // The log-out button stands in the settings, and whoever signs in next wants the editor.
  useEffect(() => useSettingsStore.getState().setSettingsOpen(false), [])

  // Replaces the whole card, so it has to come after all the hooks, which React needs in the same
  // order at each render.
  if (signIn.phase === 'success') {
    return <Result status="success" title={t('success')} subTitle={t('entering')} />
  }

  const copyCode = async () => {
    // Awaited, so that the message appears only once the code is in the clipboard.
    await navigator.clipboard.writeText(signIn.userCode)
    message.success(t('codeCopied'))
  }

  // Waiting begins before the code has arrived, which is why copying and opening again are
  // disabled while their values are empty. The typed address appears only when opening the page
  // has failed or was asked for again. Retry leads back to the start button and doesn't begin a
  // new attempt itself.
  return (
    <main className={styles.card}>
      <img className={styles.mark} src={mark} alt="" />
      <h1 className={styles.name}>
        <span>Sel</span>
        <span>vane</span>
      </h1>
      <p className={styles.purpose}>{t('purpose')}</p>

      {signIn.phase === 'idle' && (
        <Button type="primary" size="large" block onClick={signIn.start}>
          {t('start')}
        </Button>
      )}
      {signIn.phase === 'waiting' && (
        <div className={styles.waiting}>
          <p>{t('typeCode')}</p>
          <output className={styles.code}>{signIn.userCode}</output>
          <Button
            size="small"
            icon={<CopyOutlined aria-hidden />}
            disabled={!signIn.userCode}
            onClick={copyCode}
          >
            {t('copyCode')}
          </Button>
          <div className={styles.progress}>
            <Spin size="small" />
            <span>{t('waiting')}</span>
          </div>
          <Button type="link" disabled={!signIn.verificationUrl} onClick={signIn.openPage}>
            {t('openAgain')}
          </Button>
          {signIn.typedAddress && (
            <p className={styles.typed}>
              {t(canFriendsCome() ? 'addressAnywhere' : 'addressHere')}
              <span className={styles.address}>{signIn.typedAddress}</span>
            </p>
          )}
        </div>
      )}
      {signIn.phase === 'error' && (
        <div className={styles.error}>
          <p role="alert">{signIn.error}</p>
          <Button onClick={signIn.reset}>{tCommon('retry')}</Button>
        </div>
      )}

      {!isKept && <p className={styles.note}>{t('notKept')}</p>}
      {canFriendsCome() && <p className={styles.note}>{t('noAccount')}</p>}
    </main>
  )
}
