import type { FormEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { backToHosts, sendPassword } from '../connection'
import { isDirectAccess, usePhone } from '../phone-store'
import { ErrorLine, Frame } from './Frame'

export function PasswordPage() {
  const { t } = useTranslation('sync')
  const host = usePhone((state) => state.host)
  const hasError = usePhone((state) => state.error !== '')
  const password = usePhone((state) => state.password)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    sendPassword(password)
  }
  return (
    <Frame lead={t('enterPassword')}>
      <p className="hint">{t('connectingTo', { host })}</p>
      <form onSubmit={submit}>
        <input
          type="password"
          autoComplete="current-password"
          placeholder={t('password')}
          aria-label={t('password')}
          aria-invalid={hasError}
          value={password}
          onChange={({ target }) => usePhone.setState({ password: target.value })}
          // biome-ignore lint/a11y/noAutofocus: the page has nothing else to do
          autoFocus
        />
        <button type="submit" className="primary">
          {t('connect')}
        </button>
      </form>
      <ErrorLine />
      {!isDirectAccess() && (
        <button type="button" className="link" onClick={backToHosts}>
          {t('backToHostList')}
        </button>
      )}
    </Frame>
  )
}
