import { Modal, type ModalProps } from 'antd'
import { useTranslation } from 'react-i18next'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../ui/escape-chain'

interface QuestionProps extends Pick<ModalProps, 'title' | 'children' | 'okText'> {
  readonly open: boolean
  onClose(): void
  onConfirm(): void
}

/** Asks before something is taken away. Standing in the dialog that it belongs to, it lies above it in any window. */
export function Question({ onClose, onConfirm, ...question }: QuestionProps) {
  const { t } = useTranslation('common')
  // Before the dialog that it lies on.
  useEscapeToClose(question.open, onClose, ESCAPE_PRIORITY.MODAL - 1)
  return (
    <Modal
      centered
      width={400}
      {...question}
      okButtonProps={{ danger: true }}
      cancelText={t('cancel')}
      onCancel={onClose}
      onOk={() => {
        onClose()
        onConfirm()
      }}
    />
  )
}
