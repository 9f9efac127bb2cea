/*
 * Stands in for the picture while there is no working connection. The pages read the host, the
 * error and the replaced state from the phone store, and their buttons hand over to the connection
 * module, so nothing is kept here.
 */
import { useTranslation } from 'react-i18next'
import { backToHosts, reconnect } from '../connection'
import { isDirectAccess, usePhone } from '../phone-store'
import { Frame } from './Frame'
import styles from './Frame.module.css'

/**
 * Cancelling goes back to the hosts, so a page opened for one computer has no such button.
 */
export function ConnectingPage() {
  const { t } = useTranslation('sync')
  const host = usePhone((state) => state.host)
  return (
    <Frame lead={t('connecting')}>
      <p className={styles.hint}>{host}</p>
      <span className={styles.spinner} />
      <ScanAgain />
      <OtherHostButton label={t('cancel')} />
    </Frame>
  )
}

/**
 * The status role lets a screen reader announce the host that is being reconnected to.
 */
export function DisconnectedPage() {
  const { t } = useTranslation('sync')
  const host = usePhone((state) => state.host)
  return (
    <Frame lead={t('disconnected')}>
      <p className={styles.hint} role="status">
        {t('reconnecting', { host })}
      </p>
      <span className={styles.spinner} />
      <ScanAgain />
      <OtherHostButton label={t('selectOtherHost')} />
    </Frame>
  )
}

/**
 * No spinner here: the user has to tap to try again. The error text itself is the heading line.
 */
export function ErrorPage() {
  const { t } = useTranslation('sync')
  const error = usePhone((state) => state.error)
  return (
    <Frame lead={error}>
      <button type="button" className={styles.primary} onClick={reconnect}>
        {t('reconnect')}
      </button>
      <OtherHostButton label={t('selectOtherHost')} />
    </Frame>
  )
}

/**
 * False draws nothing, so the line may stand in a page without a condition around it.
 */
function ScanAgain() {
  const { t } = useTranslation('sync')
  const isReplaced = usePhone((state) => state.isReplaced)
  return isReplaced && <p className={styles.error}>{t('scanAgain')}</p>
}

/** The page of one computer has no list of others. */
function OtherHostButton({ label }: { readonly label: string }) {
  if (isDirectAccess()) return null
  return (
    <button type="button" className={styles.link} onClick={backToHosts}>
      {label}
    </button>
  )
}
