/*
 * Lets the user pick a computer used before or type an address. While a host is being probed, a
 * waiting line takes the place of both. The list and the probed host come from the phone store,
 * and choosing, entering and forgetting go to the connection module; only the text being typed is
 * kept here.
 */
import { type FormEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { chooseHost, enterHost, forgetHost } from '../connection'
import type { SyncHostRecord } from '../host-history'
import { usePhone } from '../phone-store'
import { Busy, ErrorLine, Frame } from './Frame'
import frame from './Frame.module.css'
import styles from './HostPage.module.css'

/** Finds the computer, when the page doesn't come from it. */
export function HostPage() {
  const { t } = useTranslation('sync')
  // A probe that starts unmounts the form, so a half-typed address is lost, and the form starts
  // afresh afterwards.
  const probedHost = usePhone((state) => state.probedHost)
  return (
    <Frame lead={t('selectOrEnterHost')}>
      {probedHost ? (
        <Busy>{t('autoConnecting', { host: probedHost })}</Busy>
      ) : (
        <>
          <RecentHosts />
          <AddressForm />
          <ErrorLine />
          <p className={frame.hint}>{t('viewAddressHint')}</p>
          <HomeScreenHelp />
        </>
      )}
    </Frame>
  )
}

function RecentHosts() {
  const { t } = useTranslation('sync')
  // The host is the key of its row, so the list must not hold one twice; saving to the history
  // sees to that.
  const hosts = usePhone((state) => state.hosts)
  return (
    <>
      {hosts.length > 0 && (
        <section className={styles.recent}>
          <h2>{t('recentConnections')}</h2>
          <ul className={styles.hosts}>
            {hosts.map((record) => (
              <HostRow key={record.host} record={record} />
            ))}
          </ul>
        </section>
      )}
      <div className={styles.divider}>{t('orManualInput')}</div>
    </>
  )
}

/**
 * Choosing and removing are two buttons side by side, since a button may not hold another. The
 * label for removing names the host, or all rows would sound alike to a screen reader.
 */
function HostRow({ record: { host, lastUsed } }: { readonly record: SyncHostRecord }) {
  const { t } = useTranslation('sync')
  return (
    <li>
      <button type="button" className={styles.host} onClick={() => chooseHost(host)}>
        <svg viewBox="0 0 24 24" aria-hidden="true">
          <path d="M3 4h18v12H3zM12 16v4M8 20h8" />
        </svg>
        <span>
          {host}
          <time>{new Date(lastUsed).toLocaleDateString()}</time>
        </span>
      </button>
      <button
        type="button"
        className={styles.remove}
        title={t('remove')}
        aria-label={`${t('remove')} ${host}`}
        onClick={() => forgetHost(host)}
      >
        ×
      </button>
    </li>
  )
}

function AddressForm() {
  const { t } = useTranslation('sync')
  const [address, setAddress] = useState('')
  // Read once when the form mounts and without subscribing. With a list there, the keyboard stays
  // down and doesn't cover it; forgetting the last host later doesn't move the focus.
  const [isFirstVisit] = useState(() => usePhone.getState().hosts.length === 0)
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // The address goes on just as typed, with no trimming or check here.
    enterHost(address)
  }
  return (
    <form className={frame.form} onSubmit={submit}>
      <input
        type="text"
        inputMode="url"
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
        placeholder={t('hostPlaceholder')}
        aria-label={t('enterHostAddress')}
        value={address}
        onChange={({ target }) => setAddress(target.value)}
        // biome-ignore lint/a11y/noAutofocus: without a list there is nothing else to do here
        autoFocus={isFirstVisit}
      />
      <button type="submit">{t('connect')}</button>
    </form>
  )
}

function HomeScreenHelp() {
  const { t } = useTranslation('sync')
  // Built at each drawing, so the texts follow a change of language. The browser names serve as
  // keys and must differ from one another in every language.
  const ways = [
    [t('iosSafari'), t('iosSafariHint')],
    [t('androidChrome'), t('androidChromeHint')],
    [t('desktopBrowser'), t('desktopBrowserHint')],
  ]
  return (
    <details className={styles.homeScreen}>
      <summary>📱 {t('addToHomeScreen')}</summary>
      {ways.map(([browser, hint]) => (
        <p key={browser}>
          <strong>{browser}</strong> {hint}
        </p>
      ))}
    </details>
  )
}
