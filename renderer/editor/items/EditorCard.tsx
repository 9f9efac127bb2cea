import { Button, Popconfirm } from 'antd'
import { type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { usePopup } from '../../ui/use-popup'
import type { ItemForm } from './drafts'
import styles from './EditorCard.module.css'

interface EditorCardProps {
  readonly title: string
  readonly isEditing: boolean
  /** what stands there and can be given up */
  readonly form?: Pick<ItemForm<object>, 'isTyped' | 'clear'>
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
  form,
  onFinish,
  canFinish,
  saveText = 'finishEdit',
  canCancel = true,
  children,
}: EditorCardProps) {
  const { t } = useTranslation('common')
  const isTyped = form?.isTyped ?? false
  // An edit that was left may be a long time ago.
  const [wasTyped] = useState(isTyped)
  /** The item that was edited stays as it was. */
  const giveUp = () => {
    if (isEditing) useProgramStore.getState().stopEditing()
    form?.clear()
  }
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
          <Button type="text" size="small" onClick={giveUp}>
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
          onGiveUp={giveUp}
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
  onGiveUp(): void
}

/** The end of every form: into the running order, or out. */
function FinishButtons({ isEditing, isTyped, canFinish, canCancel, text, onGiveUp }: FinishButtonsProps) {
  const { t } = useTranslation('common')
  return (
    <div className={styles.finish}>
      <Button type="primary" htmlType="submit" disabled={!canFinish}>
        {t(text)}
      </Button>
      {isEditing && canCancel && <Button onClick={onGiveUp}>{t('cancel')}</Button>}
      {!isEditing && isTyped && <DiscardButton onConfirm={onGiveUp} />}
    </div>
  )
}

/** Gives a new item up, after asking. */
function DiscardButton({ onConfirm }: { onConfirm(): void }) {
  const { t } = useTranslation('common')
  const question = usePopup()
  return (
    <Popconfirm
      {...question}
      title={t('confirmCancel')}
      okText={t('confirm')}
      cancelText={t('continue')}
      onConfirm={onConfirm}
    >
      <Button>{t('cancel')}</Button>
    </Popconfirm>
  )
}
