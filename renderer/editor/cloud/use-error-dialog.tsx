/*
 * Opens a dialog that shows an error text in full, ready to be copied, with the caller's actions
 * beside a Close button in its footer. The hook returns one function; a call of it opens a dialog,
 * and the footer buttons close that dialog through the handle `open` gave back. An action that
 * fails ends in a message, so callers need not catch for themselves.
 */
import { CloseCircleFilled } from '@ant-design/icons'
import { App, Button, Typography } from 'antd'
import { useCallback } from 'react'
import { useTranslation } from 'react-i18next'
import { useQuestion } from '../../ui/use-question'
import styles from './ErrorDialog.module.css'

export interface ErrorDialogAction {
  readonly key: string
  readonly label: string
  readonly type?: 'primary' | 'default'
  readonly danger?: boolean
  /** The dialog closes before the action unless this is false. */
  readonly closeOnClick?: boolean
  readonly onClick: () => unknown
}

/** Shows an error whole, to be copied and sent to whoever helps. */
export function useErrorDialog() {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const open = useQuestion()
  return useCallback(
    (title: string, errorText: string, { actions = [] }: { actions?: readonly ErrorDialogAction[] } = {}) => {
      // Names `dialog` before it is declared below. That works because it runs from a click, by
      // when `open` has returned.
      const run = async ({ closeOnClick = true, onClick }: ErrorDialogAction) => {
        if (closeOnClick) dialog.destroy()
        // A plain throw and a rejected promise both end in the catch, as the call stands inside
        // the `try` and is awaited.
        try {
          await onClick()
        } catch (error) {
          // An error whose message is missing or empty falls back to the general text.
          message.error((error as Partial<Error>).message || t('operationFailed'))
        }
      }
      const dialog = open({
        centered: true,
        width: 760,
        title,
        icon: <CloseCircleFilled aria-hidden className={styles.icon} />,
        content: (
          <>
            <p className={styles.hint}>{t('errorDialogHint')}</p>
            <Typography.Paragraph copyable={{ text: errorText }} className={styles.error}>
              {errorText}
            </Typography.Paragraph>
          </>
        ),
        footer: (
          <div className={styles.footer}>
            {actions.map((action) => (
              <Button
                key={action.key}
                type={action.type ?? 'default'}
                danger={action.danger}
                onClick={() => run(action)}
              >
                {action.label}
              </Button>
            ))}
            <Button onClick={() => dialog.destroy()}>{t('close')}</Button>
          </div>
        ),
      })
    },
    [open, message, t],
  )
}
