import { Button, Popconfirm } from 'antd'
import { type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { usePopup } from '../../ui/use-popup'
import styles from './EditorCard.module.css'
import { dropDraft } from './form-drafts'

/** The item stays as it was, and what was typed is given up. */
function cancelEdit(): void {
  const { editingSlideId, stopEditing } = useProgramStore.getState()
  stopEditing()
  if (editingSlideId) dropDraft(editingSlideId)
}

interface EditorCardProps {
  readonly title: string
  readonly isEditing: boolean
  /** something stands in the form that can be given up */
  readonly isTyped?: boolean
  /** Adds or saves the item; runs only while the form's own button for it can be pressed. */
  onFinish?(): void
  /** false while something is missing; absent while there is nothing to finish */
  readonly canFinish?: boolean
  /** on the button that ends an edit */
  readonly saveText?: 'finishEdit' | 'saveChanges'
  /** false once an edit has been saved: it can only be finished then */
  readonly canCancel?: boolean
  readonly children: ReactNode
}

/** What the editors of all kinds share: a heading, a way out of an edit, and Enter as in any form. */
export function EditorCard({
  title,
  isEditing,
  isTyped = false,
  onFinish,
  canFinish,
  saveText = 'finishEdit',
  canCancel = true,
  children,
}: EditorCardProps) {
  const { t } = useTranslation('common')
  // An edit that was left may be a long time ago.
  const [wasTyped] = useState(isTyped)
  return (
    <form
      className={styles.card}
      onSubmit={(event) => {
        event.preventDefault()
        onFinish?.()
      }}
    >
      <header className={styles.header}>
        <h2>{title}</h2>
        {isEditing && canCancel && (
          <Button type="text" size="small" onClick={cancelEdit}>
            {t('cancel')}
          </Button>
        )}
      </header>
      <div className={styles.body}>
        {isEditing && isTyped && wasTyped && <p className={styles.left}>{t('leftEdit')}</p>}
        {children}
      </div>
      {canFinish !== undefined && (
        <FinishButtons
          canFinish={canFinish}
          text={isEditing ? saveText : 'addToProgram'}
          isEditing={isEditing}
          isTyped={isTyped}
          canCancel={canCancel}
        />
      )}
    </form>
  )
}

interface FinishButtonsProps {
  readonly isEditing: boolean
  readonly isTyped: boolean
  readonly canFinish: boolean
  readonly canCancel: boolean
  readonly text: 'addToProgram' | 'finishEdit' | 'saveChanges'
}

/** The end of every form: into the running order, or out. */
function FinishButtons({ isEditing, isTyped, canFinish, canCancel, text }: FinishButtonsProps) {
  const { t } = useTranslation('common')
  return (
    <div className={styles.finish}>
      <Button type="primary" htmlType="submit" disabled={!canFinish}>
        {t(text)}
      </Button>
      {isEditing && canCancel && <Button onClick={cancelEdit}>{t('cancel')}</Button>}
      {!isEditing && isTyped && <DiscardButton />}
    </div>
  )
}

/** Gives a new item up, after asking. */
function DiscardButton() {
  const { t } = useTranslation('common')
  const question = usePopup()
  return (
    <Popconfirm
      {...question}
      title={t('confirmCancel')}
      okText={t('confirm')}
      cancelText={t('continue')}
      onConfirm={() => useProgramStore.getState().resetEditor()}
    >
      <Button>{t('cancel')}</Button>
    </Popconfirm>
  )
}
