import { DisconnectOutlined } from '@ant-design/icons'
import { Button, Empty, Space } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { failureCodeOf } from '../../bridge/platform/ask'
import { useNewest } from '../ui/use-newest'
import { useAuthStore } from './auth'
import styles from './NotLoaded.module.css'

const RETRY_MS = 10_000

interface NotLoadedProps {
  readonly failure: Error
  /** it is being asked again */
  readonly isLoading: boolean
  onRetry(): void
}

/**
 * In place of a list that the platform couldn't be asked for. It asks again by itself: most networks come back, and so
 * does whoever was signed out.
 */
export function NotLoaded({ failure, isLoading, onRetry }: NotLoadedProps) {
  const { t } = useTranslation('common')
  const retry = useNewest(onRetry)
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each failure
  useEffect(() => {
    const timer = setTimeout(() => retry.current(), RETRY_MS)
    return () => clearTimeout(timer)
  }, [failure, retry])
  useEffect(
    () =>
      useAuthStore.subscribe(({ signInsAnew }, before) => {
        if (signInsAnew !== before.signInsAnew) retry.current()
      }),
    [retry],
  )
  return (
    <div className={styles.place}>
      <Empty
        image={<DisconnectOutlined aria-hidden className={styles.picture} />}
        description={failure.message}
      >
        <Space>
          {failureCodeOf(failure) === 'signed-out' && (
            // The platform has ended this sign-in: no retry brings it back.
            <Button type="primary" onClick={() => useAuthStore.getState().setSigningInAnew(true)}>
              {t('auth.reLogin')}
            </Button>
          )}
          <Button loading={isLoading} onClick={onRetry}>
            {t('retry')}
          </Button>
        </Space>
      </Empty>
    </div>
  )
}
