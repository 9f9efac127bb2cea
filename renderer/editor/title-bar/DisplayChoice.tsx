/*
 * Asks in a modal which displays to project on and hands back the ticked ids. The dialog keeps the
 * selection itself; the parent learns of it only on confirming and has to unmount the dialog to
 * close it, because it is open as long as it is rendered. With nothing ticked it can't be
 * confirmed.
 */
import { Checkbox, Modal } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { useDisplayList } from '../outputs/use-display-list'
import styles from './ProjectionControls.module.css'

interface DisplayChoiceProps {
  displays: readonly DisplayInfo[]
  /** in the order in which they were ticked */
  onConfirm(displayIds: readonly number[]): void
  onCancel(): void
}

/** On which of several displays to project. All but the operator's own are ticked to begin with. */
export function DisplayChoice({ displays, onConfirm, onCancel }: DisplayChoiceProps) {
  const { t } = useTranslation('common')
  const list = useDisplayList(displays)
  // Computed on the first render only, so a later change of the displays leaves the ticks alone.
  const [selectedIds, setSelectedIds] = useState(() =>
    displays.filter((display) => !display.isOperators).map((display) => display.id),
  )
  useEscapeToClose(true, onCancel, ESCAPE_PRIORITY.MODAL)

  // A new tick goes to the end, which keeps the order: from [2, 3], unticking 2 gives [3], and
  // ticking it again gives [3, 2].
  const toggle = (id: number) =>
    setSelectedIds((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]))

  return (
    <Modal
      open
      width={400}
      title={t('titleBar.selectDisplay')}
      okText={t('titleBar.project')}
      okButtonProps={{ autoFocus: true, disabled: selectedIds.length === 0 }}
      cancelText={t('cancel')}
      onOk={() => onConfirm(selectedIds)}
      onCancel={onCancel}
    >
      <p>{t('titleBar.selectDisplayHint')}</p>
      <div className={styles.displays}>
        {list.map(({ display: { id }, name }) => (
          <Checkbox key={id} checked={selectedIds.includes(id)} onChange={() => toggle(id)}>
            {name}
          </Checkbox>
        ))}
      </div>
    </Modal>
  )
}
