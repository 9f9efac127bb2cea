/*
 * Chooses between the editor, a waiting screen and the login screen by the state of the auth
 * store. A renewed sign-in is different: the editor stays mounted, and the login card opens in a
 * dialog over it that can be closed without signing in.
 */
import { Modal, Spin } from 'antd'
import { type ReactNode, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { initAuthListener, useAuthStore } from '../../cloud/auth'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { LoginCard, LoginScreen } from './LoginScreen'
import styles from './login.module.css'

/** Shows the editor to whoever has signed in, and the way to sign in to everybody else. */
export function LoginGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation('common', { keyPrefix: 'login' })
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated)
  const isLoading = useAuthStore((state) => state.isLoading)
  const isSigningInAnew = useAuthStore((state) => state.isSigningInAnew)
  // Runs once per mount, and a function that it returns would be the cleanup.
  useEffect(initAuthListener, [])
  const closeSignIn = () => useAuthStore.getState().setSigningInAnew(false)
  useEscapeToClose(isSigningInAnew, closeSignIn, ESCAPE_PRIORITY.MODAL)

  // Loading counts even for whoever is signed in: the children are not rendered until it has
  // ended.
  if (isAuthenticated && !isLoading) {
    return (
      <>
        {children}
        {isSigningInAnew && (
          // The service goes on, also for whoever doesn't know the password.
          <Modal open footer={null} width="fit-content" onCancel={closeSignIn}>
            <LoginCard />
          </Modal>
        )}
      </>
    )
  }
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
