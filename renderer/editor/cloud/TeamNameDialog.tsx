/*
 * Asks for a team's name in a modal, for a new team or for a present one. The caller does the work
 * in onConfirm, and its answer decides whether the dialog closes or stays open with the typed
 * text.
 */
import { Input, Modal } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { useWhileShown } from '../../ui/use-while-shown'

interface TeamNameDialogProps {
  readonly title: string
  readonly okText: string
  /**
   * The text to start from. Left out, the field is empty and the confirm button disabled until
   * something is typed.
   */
  readonly name?: string
  readonly placeholder?: string
  /** Answers whether the dialog has done its work. */
  readonly onConfirm: (name: string) => Promise<boolean>
  readonly onClose: () => void
}

export function TeamNameDialog({ name = '', onConfirm, onClose, ...texts }: TeamNameDialogProps) {
  const { t } = useTranslation('common')
  const [typed, setTyped] = useState(name)
  const [isBusy, setBusy] = useState(false)
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.MODAL)

  // The user can cancel while the work is still under way, so closing after the await goes through
  // this hook and not straight to onClose.
  const finish = useWhileShown(onClose)
  const confirm = async () => {
    // Enter in the field comes here without passing the button, so its disabled and loading states
    // don't protect this path. Blank names and a second start have to be stopped here too.
    if (!typed.trim() || isBusy) return
    setBusy(true)
    // Blanks around the name are cut off: " Choir " is handed over as "Choir".
    const isDone = await onConfirm(typed.trim())
    setBusy(false)
    if (isDone) finish()
  }

  return (
    <Modal
      open
      centered
      width={400}
      title={texts.title}
      okText={texts.okText}
      okButtonProps={{ disabled: !typed.trim(), loading: isBusy }}
      cancelText={t('cancel')}
      onOk={confirm}
      onCancel={onClose}
    >
      <Input
        autoFocus
        maxLength={60}
        aria-label={texts.title}
        placeholder={texts.placeholder}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
        onPressEnter={confirm}
      />
    </Modal>
  )
}
