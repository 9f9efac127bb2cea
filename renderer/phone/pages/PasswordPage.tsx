/*
 * Asks for the password of the chosen computer and shows how the check goes. The text lives in the
 * phone store and not in this component: typePassword changes it, typedPassword reads it, and
 * sendPassword needs no argument. While a check runs, the waiting line takes the place of the last
 * error.
 */
import type { FormEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { backToHosts, sendPassword, typedPassword, typePassword } from '../connection'
import { isDirectAccess, usePhone } from '../phone-store'
import { Busy, ErrorLine, Frame } from './Frame'
import styles from './Frame.module.css'

export function PasswordPage() {
  const { t } = useTranslation('sync')
  const host = usePhone((state) => state.host)
  // A yes or no is enough to mark the field, as ErrorLine reads the text itself.
  const hasError = usePhone((state) => state.error !== '')
  const isChecking = usePhone((state) => state.isCheckingPassword)
  const password = usePhone(typedPassword)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // The disabled button is not the only guard: a submit that comes another way during a check
    // sends nothing either.
    if (!isChecking) sendPassword()
  }
  return (
    <Frame lead={t('enterPassword')}>
      <p className={styles.hint}>{t('connectingTo', { host })}</p>
      <form className={styles.form} onSubmit={submit}>
        <input
          type="password"
          // The browser keeps passwords for the page's own address: it must not fill them in for another computer.
          autoComplete={host === location.host ? 'current-password' : 'one-time-code'}
          placeholder={t('password')}
          aria-label={t('password')}
          aria-invalid={hasError}
          value={password}
          onChange={({ target }) => typePassword(target.value)}
          // biome-ignore lint/a11y/noAutofocus: the page has nothing else to do
          autoFocus
        />
        <button type="submit" className={styles.primary} disabled={isChecking}>
          {t('connect')}
        </button>
      </form>
      {isChecking ? <Busy>{t('checkingPassword')}</Busy> : <ErrorLine />}
      {!isDirectAccess() && (
        <button type="button" className={styles.link} onClick={backToHosts}>
          {t('backToHostList')}
        </button>
      )}
    </Frame>
  )
}
