import { Spin } from 'antd'
import { type ReactNode, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { initAuthListener, useAuthStore } from '../../cloud/auth'
import { LoginScreen } from './LoginScreen'
import styles from './login.module.css'

/** Shows the editor to whoever has signed in, and the way to sign in to everybody else. */
export function LoginGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation('common', { keyPrefix: 'login' })
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated)
  const isLoading = useAuthStore((state) => state.isLoading)
  useEffect(initAuthListener, [])

  if (isAuthenticated && !isLoading) return children
  return (
    <>
      <div className={styles.bar} />
      {isLoading ? (
        <div className={styles.screen} aria-busy="true">
          <Spin description={t('checking')} />
        </div>
      ) : (
        <LoginScreen />
      )}
    </>
  )
}
